/** What holds text: empty elements of these names mark the ends of paragraphs, and rows. */
const CHANGE = /<w:(ins|del)(?:\s[^>]*)?(?<!\/)>(.*?)<\/w:\1>/gs
/** Word cuts a change wherever its look does. */
const CUT = /<\/w:(ins|del)>\s*<w:\1(?:\s[^>]*)?(?<!\/)>/g
const DELETED_ROW = /<w:trPr>(?:(?!<\/w:trPr>).)*<w:del\s.*?<\/w:tr>/gs
const SEEN_TEXT = /<w:(?:t|delText)(?:\s[^>]*)?>\s*[^\s<]/
const NAMES: Record<string, string> = { ins: 'insertion', del: 'deletion' }

/**
 * Says what of a text document is only proposed, as Word shows it: who reads the text on takes each change as accepted.
 */
export function writeTrackedChanges(xml: string): string {
  return xml
    .replace(DELETED_ROW, (row) => (SEEN_TEXT.test(row) ? row.replace(/<w:del\s[^>]*\/>/g, '') : row))
    .replace(CUT, '')
    .replace(CHANGE, (change, kind: string, content: string) => {
      if (!SEEN_TEXT.test(content)) return change
      const inner =
        kind === 'ins' ? writeTrackedChanges(content) : content.replace(/(<\/?w:)delText\b/g, '$1t')
      return `${writeSign(`[tracked ${NAMES[kind]}: `)}${inner}${writeSign(']')}`
    })
}

const writeSign = (text: string) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`
