import { getRecordedModel } from '@lumet/shared/dadud/engine-transcript'
import { randomUUID } from 'node:crypto'
import type { McpServer } from '../mcp/mcp-server'
import { asRecord, readMergedSettings } from '../settings/settings-file'
import type { SeenFile } from '../tools/seen-files'
import type { Tool } from '../tools/tool'
import { openFileTranscript, openMemoryTranscript, type Transcript } from './transcript'

export const APPROVAL_MODES = ['plan', 'default', 'auto-edit', 'yolo'] as const
export type ApprovalMode = (typeof APPROVAL_MODES)[number]

/** A session that is open in this process. */
export interface EngineSession {
  id: string
  cwd: string
  mcpServers: McpServer[]
  mode: ApprovalMode
  modelId?: string
  /** Of the warehouse; given along to its tools. */
  dataSourceId?: string
  database?: string
  /** Where exports go that name no folder; without one, they go to the working folder. */
  dataFolder?: string
  /** Titles and drafts: no tools, and nothing of it is kept. */
  scratch?: Transcript
  /** Calls that the user allowed for the whole session. */
  alwaysAllowed: Set<string>
  /** Tools of the connected servers, as of the last prompt. */
  mcpTools: Tool[]
  loadedTools: Set<string>
  /** What the agent knows of the files that it has read or written, by path. */
  seenFiles: Map<string, SeenFile>
  /** What the client tells the model in each turn alike. */
  lastingContext: string
  /** The prompts that run or wait, and the end of the last of them. */
  prompts: Set<AbortController>
  lastPrompt: Promise<unknown>
}

export function parseApprovalMode(value: unknown): ApprovalMode | undefined {
  return APPROVAL_MODES.find((mode) => mode === value)
}

export interface SessionPlace {
  cwd: string
  mcpServers: McpServer[]
  dataSourceId?: string
  database?: string
  dataFolder?: string
}

export function createSession(
  place: SessionPlace,
  id: string = randomUUID(),
  isScratch = false,
): EngineSession {
  return {
    ...place,
    id,
    mode: parseApprovalMode(asRecord(readMergedSettings(place.cwd).tools).approvalMode) ?? 'default',
    ...(isScratch && { scratch: openMemoryTranscript(id) }),
    alwaysAllowed: new Set(),
    mcpTools: [],
    loadedTools: new Set(),
    seenFiles: new Map(),
    lastingContext: '',
    prompts: new Set(),
    lastPrompt: Promise.resolve(),
  }
}

export function openTranscript(session: EngineSession): Transcript {
  return session.scratch ?? openFileTranscript(session.id)
}

/** Notes the model for the time after a restart, when another may be the default. */
export function recordModel(transcript: Transcript, modelId: string | undefined): void {
  if (!modelId || modelId === getRecordedModel(transcript.records)) return
  const last = transcript.records.at(-1)
  transcript.append({
    type: 'system',
    subtype: 'session_model',
    systemPayload: { modelId },
    // A choice is no activity: the session keeps its time.
    ...(last && { timestamp: last.timestamp }),
  })
}

/** Why a turn ends that the client goes on with: nobody interrupted it. */
export const HANDED_OVER = new Error('The user has the word first.')

/** Ends what runs and what waits; prompts that come later are not touched. */
export function cancelPrompts(session: EngineSession, reason?: Error): Promise<unknown> {
  for (const prompt of session.prompts) prompt.abort(reason)
  return session.lastPrompt
}

/** Runs the prompts of a session one after another. */
export function enqueuePrompt<Result>(
  session: EngineSession,
  run: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const controller = new AbortController()
  session.prompts.add(controller)
  const result = session.lastPrompt
    .then(() => run(controller.signal))
    .finally(() => session.prompts.delete(controller))
  session.lastPrompt = result.catch(() => {})
  return result
}
