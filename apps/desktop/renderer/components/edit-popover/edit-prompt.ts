import type { ContentBadge } from '@lumet/core/text-elements'
import type { EditContext } from './edit-configs'

export interface EditPrompt {
  prompt: string
  /** Shows what stands before the user's own words as one short label. */
  badges: ContentBadge[]
}

export function buildEditPrompt(
  { label, filePath, context }: EditContext,
  instructions: string,
  displayLabel?: string,
): EditPrompt {
  const lines = [
    '<edit_request>',
    `<label>${label}</label>`,
    `<file>${filePath}</file>`,
    ...(context ? [`<context>${context}</context>`] : []),
    '</edit_request>',
  ]
  const request = `${lines.join('\n')}\n\n`
  const collapsedLabel = displayLabel || label
  const badge: ContentBadge = {
    type: 'context',
    label: collapsedLabel,
    collapsedLabel,
    rawText: request,
    start: 0,
    end: request.length,
  }
  return { prompt: request + withoutEditRequest(instructions), badges: [badge] }
}

/** A message that could not be sent comes back into the composer with its request. */
function withoutEditRequest(text: string): string {
  return text.replace(/^<edit_request>\n[^]*?\n<\/edit_request>\n\n/, '')
}
