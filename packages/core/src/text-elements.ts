/** A span of a user message that stands for something: a mentioned file, a skill, a command. */
export interface MessageTextElement {
  type: 'source' | 'skill' | 'context' | 'slash_command' | 'file' | 'folder'
  /** Offsets into the UTF-8 bytes of the message's content, end exclusive. */
  byte_range: { start: number; end: number }
  placeholder: string
  label?: string
  target?: string
  metadata?: Record<string, unknown>
}

/** The same span as pages edit and show it, counted in the units of their texts. */
export interface ContentBadge {
  type: Exclude<MessageTextElement['type'], 'slash_command'> | 'command'
  label: string
  rawText: string
  start: number
  end: number
  iconDataUrl?: string
  collapsedLabel?: string
  filePath?: string
}

export function utf8ByteLength(text: string): number {
  let bytes = 0
  for (const character of text) bytes += characterBytes(character)
  return bytes
}

/** A lone half of a surrogate pair counts like the character that would replace it. */
function characterBytes(character: string): number {
  const code = character.codePointAt(0)!
  if (code < 0x80) return 1
  if (code < 0x800) return 2
  return code < 0x10000 ? 3 : 4
}

export function utf16IndexToByteOffset(text: string, index: number): number {
  return utf8ByteLength(text.slice(0, Math.max(0, index)))
}

/** An offset inside a character gives the position behind it. */
export function byteOffsetToUtf16Index(text: string, offset: number): number {
  let bytes = 0
  let index = 0
  for (const character of text) {
    if (bytes >= offset) break
    bytes += characterBytes(character)
    index += character.length
  }
  return index
}

function textElementToContentBadge(content: string, element: MessageTextElement): ContentBadge {
  const start = byteOffsetToUtf16Index(content, element.byte_range.start)
  const end = byteOffsetToUtf16Index(content, element.byte_range.end)
  const rawText = element.placeholder || content.slice(start, end)
  const iconDataUrl = textOf(element.metadata?.iconDataUrl)
  const collapsedLabel = textOf(element.metadata?.collapsedLabel)
  const isPath = element.type === 'file' || element.type === 'folder'
  return {
    type: element.type === 'slash_command' ? 'command' : element.type,
    label: element.label || element.target || rawText,
    rawText,
    start,
    end,
    ...(iconDataUrl && { iconDataUrl }),
    ...(collapsedLabel && { collapsedLabel }),
    ...(isPath && element.target && { filePath: element.target }),
  }
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

export function textElementsToContentBadges(
  content: string,
  elements: MessageTextElement[] | undefined,
): ContentBadge[] | undefined {
  return elements?.length ? elements.map((element) => textElementToContentBadge(content, element)) : undefined
}

/** The way back: what a page sends with the message. */
export function contentBadgesToTextElements(content: string, badges: ContentBadge[]): MessageTextElement[] {
  return badges.map(({ type, label, rawText, start, end, iconDataUrl, collapsedLabel, filePath }) => ({
    type: type === 'command' ? 'slash_command' : type,
    byte_range: {
      start: utf16IndexToByteOffset(content, start),
      end: utf16IndexToByteOffset(content, end),
    },
    placeholder: rawText,
    label,
    target: filePath ?? rawText,
    ...((iconDataUrl || collapsedLabel) && { metadata: { iconDataUrl, collapsedLabel } }),
  }))
}
