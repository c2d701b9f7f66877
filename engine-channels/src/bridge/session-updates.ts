import { isRecord } from '@lumet/core/is-record'
import type { AvailableCommand, PromptOptions, ToolCallEvent } from './channel-bridge'

export type SessionUpdate = Record<string, unknown>

const textOr = (value: unknown, other: string) => (typeof value === 'string' ? value : other)

/** The text of a piece of the answer, and whether it is a slash command's output; none for other pieces. */
export function readMessageChunk(
  update: SessionUpdate,
): { event: 'textChunk' | 'slashCommandOutput'; text: string } | undefined {
  const meta = isRecord(update._meta) ? update._meta : {}
  // What an agent's helper says is meant for the agent.
  if (typeof meta.parentToolCallId === 'string') return undefined
  const text = readText(update.content)
  if (!text) return undefined
  return { event: meta.source === 'slash_command' ? 'slashCommandOutput' : 'textChunk', text }
}

export function readText(content: unknown): string | undefined {
  if (!isRecord(content) || (content.type !== undefined && content.type !== 'text')) return undefined
  return typeof content.text === 'string' ? content.text : undefined
}

export function toToolCallEvent(sessionId: string, update: SessionUpdate): ToolCallEvent {
  return {
    sessionId,
    toolCallId: textOr(update.toolCallId, ''),
    kind: textOr(update.kind, ''),
    title: textOr(update.title, ''),
    status: textOr(update.status, 'pending'),
    ...(isRecord(update.rawInput) && { rawInput: update.rawInput }),
  }
}

/** Whether the tool is only about to do something: what was said before it was no answer yet. */
export function isToolAtWork({ status }: ToolCallEvent): boolean {
  return status === 'pending' || status === 'in_progress'
}

/** An engine may name a command's other names in either of two places. */
export function toAvailableCommand(entry: Record<string, unknown>): AvailableCommand {
  const { altNames, ...command } = entry
  const meta = isRecord(entry._meta) ? entry._meta : {}
  const names: unknown[] = Array.isArray(altNames)
    ? altNames
    : Array.isArray(meta.altNames)
      ? meta.altNames
      : []
  const texts = names.filter((name) => typeof name === 'string')
  return {
    ...command,
    name: textOr(entry.name, ''),
    description: textOr(entry.description, ''),
    ...(texts.length > 0 && { altNames: texts }),
  }
}

export function toPromptBlocks(text: string, { images = [] }: PromptOptions = {}) {
  return [...images.map((image) => ({ type: 'image', ...image })), { type: 'text', text }]
}
