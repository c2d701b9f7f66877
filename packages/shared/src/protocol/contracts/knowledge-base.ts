import type { KbToolResult } from '../../warehouse/data-source-types'
import { call, push } from '../contract'

/** A piece of a document that the user pins to a chat. */
export interface KbCitationRef {
  documentId?: string
  docTitle?: string
  chunkId?: string
  chunkHeading?: string
  baseName?: string
}

export interface KbCitationSummary {
  base: string
  doc: string
  chunk: string
  /** Length of its text. */
  chars: number
  /** As it was pinned, to pin it again. */
  ref: KbCitationRef
}

export type SetKbCitationsResult =
  | {
      success: true
      citations: KbCitationSummary[]
      /** Labels of those that were not found. */
      missing: string[]
      /** Labels of those for which there was no room. */
      dropped: string[]
      /** The agent has them already. */
      applied: boolean
    }
  | { success: false; error: string }

export const KNOWLEDGE_BASE = {
  callTavrelKbTool:
    call<(tool: string, args?: Record<string, unknown>) => Promise<KbToolResult>>('tavrel:kb:callTool'),
  setTavrelKbSessionCitations: call<
    (sessionId: string, citations: KbCitationRef[]) => Promise<SetKbCitationsResult>
  >('tavrel:kb:setSessionCitations'),
  getTavrelKbSessionCitations: call<
    (sessionId: string) => Promise<{ success: true; citations: KbCitationSummary[] }>
  >('tavrel:kb:getSessionCitations'),
  /** Another window has changed what is pinned to a session. */
  onTavrelKbSessionCitationsChanged: push<[sessionId: string]>('tavrel:kb:sessionCitationsChanged'),
  /** Another window or an agent has changed a knowledge base. */
  onTavrelKbChanged: push<[]>('tavrel:kb:changed'),
}
