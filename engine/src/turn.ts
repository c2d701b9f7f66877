import type { ClientRequests } from './client-requests'
import { chooseModel } from './model/model-entries'
import type { SessionUpdate } from './sessions/history-updates'
import { HANDED_OVER, openTranscript, type EngineSession } from './sessions/session'
import { interruptionRecord, isHandover, type Transcript } from './sessions/transcript'

export type StopReason = 'end_turn' | 'max_tokens' | 'refusal' | 'cancelled'

/** Endpoints have words of their own for an answer that they cut. */
export function toStopReason(finishReason = ''): StopReason {
  if (/length|max_?tokens/i.test(finishReason)) return 'max_tokens'
  return /filter|safety|sensitive|refusal/i.test(finishReason) ? 'refusal' : 'end_turn'
}

/** One turn of a session, as its steps share it. */
export interface Turn {
  session: EngineSession
  transcript: Transcript
  client: ClientRequests
  signal: AbortSignal
  sendUpdate: (update: SessionUpdate) => void
}

export function beginTurn(session: EngineSession, client: ClientRequests, signal: AbortSignal): Turn {
  // Who chose none, or one that is gone, keeps what answers now, also when another chat's choice becomes the default.
  session.modelId = chooseModel(session.cwd, session.modelId)?.id ?? session.modelId
  return {
    session,
    transcript: openTranscript(session),
    client,
    signal,
    // After a stop, the client hears nothing more of this turn.
    sendUpdate: (update) => signal.aborted || client.sendUpdate(session.id, update),
  }
}

/** Ends a turn that was stopped as one: recorded, and told to the client by the stop reason alone. */
export async function untilStopped(turn: Turn, run: () => Promise<StopReason>): Promise<StopReason> {
  try {
    turn.signal.throwIfAborted()
    return await run()
  } catch (error) {
    if (!turn.signal.aborted) throw error
    const last = turn.transcript.records.at(-1)
    const isHandedOver = turn.signal.reason === HANDED_OVER || (last && isHandover(last))
    if (!isHandedOver) turn.transcript.append(interruptionRecord())
    return 'cancelled'
  }
}
