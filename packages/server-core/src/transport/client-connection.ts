import type { PushTarget } from '@lumet/shared/protocol/rpc-contracts'
import type { WebSocket } from 'ws'
import type { ArrivingRequest, WaitingAnswers } from './long-messages'
import type { BufferedEvent } from './replay-buffer'

/** One admitted client. It outlives its socket: a resume gives the record a new one. */
export interface ClientConnection {
  readonly id: string
  ws: WebSocket
  workspaceId: string | null
  readonly webContentsId: number | null
  /** Whose drafts the client is given, of several people on one server. */
  readonly writer?: string
  readonly capabilities: ReadonlySet<string>
  /** Something has come since the last ping. */
  alive: boolean
  missedPongs: number
  eventBuffer: BufferedEvent[]
  lastSentSeq: number
  lastAckedSeq: number
  arriving?: ArrivingRequest
  readonly waitingAnswers: WaitingAnswers
  /** What the last stale resume skipped. `known` once the client has spoken since, so has read of it. */
  skipped?: { from: number; to: number; known: boolean }
}

export function isTarget(client: ClientConnection, target: PushTarget): boolean {
  switch (target.to) {
    case 'all':
      return client.id !== target.exclude
    case 'workspace':
      return (
        client.id !== target.exclude &&
        client.workspaceId !== null &&
        client.workspaceId === target.workspaceId
      )
    case 'client':
      return client.id === target.clientId
    default:
      return false
  }
}
