/*
 * Transcribes a finished recording with one chat-completions request that carries the audio as a
 * base64 WAV. Raw samples first get a header, then the size is checked, and the request is
 * repeated when the failure may pass. A single time limit spans the attempts, the pauses and the
 * reading of the answer. A refusal or an answer without text becomes an error for the caller.
 */
import { withTimeLimit } from '@lumet/core/time-limit'
import { VOICE_SAMPLE_RATE } from '@lumet/shared/voice/voice-protocol'
import { setTimeout as sleep } from 'node:timers/promises'
import { sanitizeResponseDetails } from './service-error-text'
import { withoutTrailingSlashes, type VoiceConfig } from './voice-config'

/** About five minutes. */
export const MAX_AUDIO_BYTES = 10 * 1024 * 1024

const INFERENCE_TIMEOUT_MS = 60_000
/**
 * One pause follows each failed try in the loop, so with the last call after it there are at most
 * three requests and 2.5 seconds of waiting.
 */
const RETRY_PAUSES_MS = [500, 2000]
const WAV_HEADER_BYTES = 44
const BYTES_PER_SAMPLE = 2

/** Sends a whole recording to the speech service and gives its text. */
export async function defaultTranscribeBatch(
  config: VoiceConfig,
  pcm: Uint8Array,
  signal?: AbortSignal,
): Promise<string> {
  return transcribeOrvanAsrBatch(encodeWav(pcm), config, signal)
}

export async function transcribeOrvanAsrBatch(
  wav: Buffer,
  { baseUrl, apiKey, model }: VoiceConfig,
  signal?: AbortSignal,
): Promise<string> {
  // The 44 header bytes count as well, which leaves 10,485,716 bytes for samples. Base64 later
  // makes the body about a third larger.
  if (wav.length > MAX_AUDIO_BYTES) {
    throw new Error(
      'Recording is too long for transcription (max ~5 minutes / 10 MB). Try a shorter dictation.',
    )
  }
  const audio = { data: `data:audio/wav;base64,${wav.toString('base64')}`, format: 'wav' }
  const body = {
    model,
    messages: [{ role: 'user', content: [{ type: 'input_audio', input_audio: audio }] }],
    asr_options: { enable_itn: true },
  }
  try {
    // The await keeps a rejection inside this try; a bare return would carry the timeout past the
    // catch below.
    return await withTimeLimit(INFERENCE_TIMEOUT_MS, signal, async (limited) => {
      const response = await fetchPatiently(`${withoutTrailingSlashes(baseUrl)}/chat/completions`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${apiKey}` },
        body: JSON.stringify(body),
        // The key goes nowhere else.
        redirect: 'error',
        signal: limited,
      })
      if (!response.ok) throw await describeRefusal(response, apiKey)
      return readText(await response.json())
    })
  } catch (error) {
    // Refusals, network errors and the caller's own abort pass through unchanged.
    if ((error as Error).name !== 'TimeoutError') throw error
    throw new Error(
      `Voice transcription timed out after ${INFERENCE_TIMEOUT_MS / 1000}s. Check ASR service health and retry.`,
    )
  }
}

/** Nobody can say it all again: what may go better in a moment is tried anew. */
async function fetchPatiently(url: string, options: RequestInit): Promise<Response> {
  for (const pause of RETRY_PAUSES_MS) {
    // A failed connection becomes undefined and is retried like a 429 or a 503. A 400 returns at
    // once, as the same request would be refused again.
    const response = await fetch(url, options).catch(() => undefined)
    if (response && response.status !== 429 && response.status < 500) return response
    // Gives up the unread body, so that it doesn't hold its connection during the pause.
    await response?.body?.cancel()
    // Once nobody waits any more, the next call says so at once.
    await sleep(pause, undefined, { signal: options.signal ?? undefined }).catch(() => {})
  }
  // The last try is not judged here: its response or its rejection goes to the caller as it is.
  return fetch(url, options)
}

async function describeRefusal(response: Response, apiKey: string): Promise<Error> {
  const details = sanitizeResponseDetails(await response.text().catch(() => ''), apiKey)
  if (/model_not_supported|unsupported model/i.test(details)) {
    return new Error(
      'This voice model cannot be used for batch transcription. Use orvan3-asr-flash for batch transcription.',
    )
  }
  const status = `${response.status} ${sanitizeResponseDetails(response.statusText, apiKey)}`
  return new Error(`Voice transcription request failed (${status})${details && `: ${details}`}`)
}

function readText(answer: unknown): string {
  // A null answer is read as an empty object and so ends in the error below, not in a TypeError.
  const { choices } = (answer ?? {}) as { choices?: { message?: { content?: unknown } }[] }
  const text = choices?.[0]?.message?.content
  // An empty text is a valid result, as for a silent recording.
  if (typeof text !== 'string') throw new Error('Voice transcription response did not include text.')
  return text.trim()
}

export function encodeWav(pcm: Uint8Array): Buffer {
  const header = Buffer.alloc(WAV_HEADER_BYTES)
  header.write('RIFF', 0)
  // Counts what follows this field: 36 header bytes and the samples, so 1036 for 1000 bytes of
  // audio.
  header.writeUInt32LE(WAV_HEADER_BYTES - 8 + pcm.length, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  // Plain samples of one channel.
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(VOICE_SAMPLE_RATE, 24)
  // Bytes per second, then bytes per sample frame (2), then bits per sample (16). All three must
  // agree with the format of the samples passed in.
  header.writeUInt32LE(VOICE_SAMPLE_RATE * BYTES_PER_SAMPLE, 28)
  header.writeUInt16LE(BYTES_PER_SAMPLE, 32)
  header.writeUInt16LE(BYTES_PER_SAMPLE * 8, 34)
  header.write('data', 36)
  header.writeUInt32LE(pcm.length, 40)
  return Buffer.concat([header, pcm])
}
