/*
 * Keeps one conversation and one plan for a workspace as JSON files in its data folder, found by
 * the workspace's id. The exported functions pick the file name and the check for usable content;
 * `save`, `load` and `remove` do the file work for both kinds. Saving creates the folder when
 * needed, while loading and clearing leave a missing one alone.
 */
import { isRecord } from '@lumet/core/is-record'
import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { StoredMessage } from '../../sessions/message-types'
import type { Plan } from '../../sessions/plan-markdown'
import type { TokenUsage } from '../../sessions/session-types'
import { loadStoredJson, replaceStoredJson } from '../../utils/stored-json'
import { getWorkspacePath as getWorkspaceDataPath } from './workspace-paths'

// What is kept about a workspace outside of its own folder, beside its sessions: one conversation and one plan.

export { getWorkspaceDataPath }

export interface WorkspaceConversation {
  messages: StoredMessage[]
  tokenUsage: TokenUsage
  savedAt: number
}

export function ensureWorkspaceDir(workspaceId: string): string {
  const folder = getWorkspaceDataPath(workspaceId)
  mkdirSync(folder, { recursive: true })
  return folder
}

/** A tool's input that refers to itself is left out; all else is kept. Raises when the file can't be written. */
export function saveWorkspaceConversation(
  workspaceId: string,
  messages: StoredMessage[],
  tokenUsage: TokenUsage,
): void {
  // Builds a new list and copies a message only where its input must be replaced, so the caller's
  // messages stay as they are.
  const stored = messages.map((message) =>
    canBeStored(message.toolInput)
      ? message
      : { ...message, toolInput: { error: '[non-serializable input]' } },
  )
  save(workspaceId, 'conversation.json', { messages: stored, tokenUsage, savedAt: Date.now() })
}

function canBeStored(value: unknown): boolean {
  try {
    // The text is thrown away; what counts is whether this raises, as it does for a cycle or a
    // BigInt. A message without an input passes, since `undefined` doesn't raise.
    JSON.stringify(value)
    return true
  } catch {
    return false
  }
}

export function loadWorkspaceConversation(workspaceId: string): WorkspaceConversation | null {
  // Only `messages` is checked; the other fields are handed on as they stand in the file.
  const isConversation = (value: unknown) => isRecord(value) && Array.isArray(value.messages)
  return load(workspaceId, 'conversation.json', isConversation)
}

export function clearWorkspaceConversation(workspaceId: string): void {
  remove(workspaceId, 'conversation.json')
}

export function saveWorkspacePlan(workspaceId: string, plan: Plan): void {
  save(workspaceId, 'plan.json', plan)
}

export function loadWorkspacePlan(workspaceId: string): Plan | null {
  return load(workspaceId, 'plan.json', (value) => isRecord(value) && Array.isArray(value.steps))
}

export function clearWorkspacePlan(workspaceId: string): void {
  remove(workspaceId, 'plan.json')
}

function save(workspaceId: string, name: string, value: object): void {
  replaceStoredJson(join(ensureWorkspaceDir(workspaceId), name), value, isRecord)
}

function load<Value>(workspaceId: string, name: string, isUsable: (value: unknown) => boolean): Value | null {
  return loadStoredJson<Value>(join(getWorkspaceDataPath(workspaceId), name), isUsable) ?? null
}

function remove(workspaceId: string, name: string): void {
  // `force` makes clearing what was never saved a quiet success; other failures still raise.
  rmSync(join(getWorkspaceDataPath(workspaceId), name), { force: true })
}
