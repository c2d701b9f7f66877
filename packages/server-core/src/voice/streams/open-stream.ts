/*
 * Opens a speech stream with the opener that fits the model, after the address has passed the
 * network check. A passing connection failure is tried once more after a short pause.
 */
import { resolveVoiceTransport } from '@lumet/shared/voice/voice-transport'
import { setTimeout as pause } from 'node:timers/promises'
import { assertVoiceBaseUrlNetworkAllowed } from '../endpoint-guard'
import { openOrvanAsrRealtimeStream } from './realtime-stream'
import type { VoiceStreamCallbacks, VoiceStreamConfig, VoiceStreamSession } from './speech-stream'
import { openVoiceStream } from './task-stream'

const RETRY_PAUSE_MS = 300
/** A line that broke for a moment. */
const PASSING_FAILURES = ['ECONNRESET', 'EPIPE', 'ETIMEDOUT', 'EAI_AGAIN']

/** Opens the line that the model takes. */
export async function defaultOpenStreamFor(
  config: VoiceStreamConfig,
  callbacks: VoiceStreamCallbacks,
): Promise<VoiceStreamSession> {
  await assertVoiceBaseUrlNetworkAllowed(config.baseUrl, config.model)
  const isRealtime = resolveVoiceTransport(config.model) === 'orvan-asr-realtime'
  const open = isRealtime ? openOrvanAsrRealtimeStream : openVoiceStream
  try {
    // The `await` matters: without it a rejected promise would leave the function without reaching
    // the catch.
    return await open(config, callbacks)
  } catch (error) {
    if (!PASSING_FAILURES.includes((error as NodeJS.ErrnoException).code ?? '')) throw error
    await pause(RETRY_PAUSE_MS)
    // A second failure goes to the caller, whatever its code.
    return open(config, callbacks)
  }
}
