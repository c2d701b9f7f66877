import { trimMessage } from '@lumet/core/trim-message'
import type { TranscriptPart } from '@lumet/shared/dadud/engine-transcript'
import { optionalText } from './params'
import type { EngineSession } from './sessions/session'
import { saveImage } from './sessions/transcript'
import { asRecord } from './settings/settings-file'

export type PromptBlock =
  | { type: 'text'; text: string }
  | { type: 'image'; data: string; mimeType: string }
  /** Meant for the model alone; what is lasting counts until the client says something else. */
  | { type: 'resource'; text: string; isLasting: boolean }

export function readPromptBlocks(value: unknown): PromptBlock[] {
  return (Array.isArray(value) ? value : []).map(asRecord).flatMap((block): PromptBlock[] => {
    if (block.type === 'text' && typeof block.text === 'string') return [{ type: 'text', text: block.text }]
    if (block.type === 'image' && typeof block.data === 'string')
      return [{ type: 'image', data: block.data, mimeType: optionalText(block.mimeType) ?? 'image/png' }]
    // Editors name in this way the files that the user means.
    if (block.type === 'resource_link' && typeof block.uri === 'string')
      return [{ type: 'text', text: block.uri }]
    const text = block.type === 'resource' && optionalText(asRecord(block.resource).text)
    if (text) return [{ type: 'resource', text, isLasting: asRecord(block._meta).isLasting === true }]
    return []
  })
}

export function promptText(blocks: PromptBlock[]): string {
  return trimMessage(blocks.flatMap((block) => (block.type === 'text' ? block.text : [])).join('\n\n'))
}

/** Parts the user's message, which is kept and shown, from what is meant for the model alone. */
export function promptParts(
  session: EngineSession,
  blocks: PromptBlock[],
): { parts: TranscriptPart[]; lastingContext: string; turnContext: string } {
  const text = promptText(blocks)
  const contextOf = (wanted: boolean) =>
    blocks
      .flatMap((block) => (block.type === 'resource' && block.isLasting === wanted ? block.text : []))
      .join('\n\n')
  return {
    parts: [
      ...(text ? [{ text }] : []),
      ...blocks.flatMap((block) =>
        block.type === 'image' ? [{ image: saveImage(session.id, block.data, block.mimeType) }] : [],
      ),
    ],
    lastingContext: contextOf(true),
    turnContext: contextOf(false),
  }
}
