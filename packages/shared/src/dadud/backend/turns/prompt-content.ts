import { findOwnPath } from '../../../utils/file-attachments'
import type { LlmQueryRequest, PromptAttachment } from '../../core/agent-types'

export type ContentBlock =
  | { type: 'text'; text: string }
  | { type: 'image'; data: string; mimeType: string }
  | {
      type: 'resource'
      resource: { uri: string; mimeType: string; text: string }
      _meta: { source: string; hiddenFromPromptDisplay: boolean; isLasting?: boolean }
    }

/** Context that the model reads and no history shows. */
export interface HiddenContext {
  sessionId: string
  /** What stays the same from turn to turn, so that endpoints can go on from their cache. */
  lasting: string
  /** What is so in this turn: the time, the mode, the sources. */
  ofTurn: string
}

function hiddenBlocks({ sessionId, lasting, ofTurn }: HiddenContext): ContentBlock[] {
  const block = (name: string, text: string, isLasting?: boolean): ContentBlock => ({
    type: 'resource',
    resource: { uri: `lumet://${name}/${encodeURIComponent(sessionId)}`, mimeType: 'text/plain', text },
    _meta: { source: 'lumet-agent', hiddenFromPromptDisplay: true, ...(isLasting && { isLasting }) },
  })
  return [
    block('dadud-instructions', lasting, true),
    block('dadud-context', `<lumet_dadud_context>\n${ofTurn}\n</lumet_dadud_context>`),
  ]
}

/** `/name`, maybe with arguments. With attachments it is a message like any other: a command would drop them. */
export function isSlashCommandPrompt(message: string, attachments: PromptAttachment[] = []): boolean {
  return attachments.length === 0 && /^\s*\/[a-z][\w-]*(?:\s|$)/i.test(message)
}

function isInlineImage(attachment: PromptAttachment): boolean {
  return attachment.mimeType.startsWith('image/') && Boolean(attachment.base64)
}

/** Two projects may have files of one name: only by its own place does the model know whose it is. */
export function nameFile(name: string, path: string, ownPath = path): string {
  const place = ownPath === path ? '' : ` (the user's own at ${ownPath})`
  return `[Attached file: ${name}${place}]\n[Stored at: ${path}]`
}

function describeAttachment(attachment: PromptAttachment, debug: (text: string) => void): string {
  const { name, text, pageCount } = attachment
  const path = attachment.markdownPath || attachment.storedPath || attachment.path
  const shown = pageCount ? `, of whose ${pageCount} pages the picture shows the first` : ''
  // Also of a picture: users speak of theirs by name, and its data has none.
  if (path) return nameFile(`${name}${shown}`, path, findOwnPath(attachment))
  if (isInlineImage(attachment)) return ''
  if (text) return `[Attached text: ${name}]\n${text}`
  debug(`Skipping attachment ${name} while building prompt blocks: no readable content`)
  return ''
}

export function buildPromptBlocks(
  message: string,
  attachments: PromptAttachment[] = [],
  context: HiddenContext | undefined,
  debug: (text: string) => void,
): ContentBlock[] {
  const described = attachments.map((attachment) => describeAttachment(attachment, debug))
  const text = [...described, message].filter((part) => part !== '').join('\n\n')
  const blocks: ContentBlock[] = []
  if (text || context) blocks.push({ type: 'text', text: context ? `${text}\n\n` : text })
  if (context) blocks.push(...hiddenBlocks(context))
  for (const { base64, mimeType } of attachments.filter(isInlineImage)) {
    blocks.push({ type: 'image', data: base64!, mimeType })
  }
  return blocks
}

/** The one text of a question outside any session. */
export function buildQueryPrompt({ prompt, systemPrompt, outputSchema }: LlmQueryRequest): string {
  const parts = [prompt]
  if (outputSchema !== undefined) {
    const schema = JSON.stringify(outputSchema, null, 2)
    parts.unshift(`Return a JSON value that conforms to this schema:\n${schema}`)
  }
  if (systemPrompt) parts.unshift(`System instructions:\n${systemPrompt}`)
  return parts.join('\n\n')
}
