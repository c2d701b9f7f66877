/** The text of each run, and the gaps between them. */
const RUN = /<w:t(?:\s[^>]*)?>([^<]*)|<w:(?:p?tab|br)(?:\s[^>]*)?\/>/g

/** Begins a text document with what its headers and footers say, each line once: who reads the text on leaves them out. */
export function writePageEdges(document: string, edges: string[]): string {
  const lines = edges
    // A text box stands within a paragraph, and has some of its own.
    .flatMap((edge) => edge.split(/<\/?w:p[\s>]/))
    .map((paragraph) =>
      Array.from(paragraph.matchAll(RUN), ([, text = ' ']) => text)
        .join('')
        .trim(),
    )
    // Numbers alone are those of the pages.
    .filter((line) => /\p{L}/u.test(line))
  const paragraphs = [...new Set(lines)].map(
    (line) => `<w:p><w:r><w:t>[Header or footer] ${line}</w:t></w:r></w:p>`,
  )
  return document.replace('<w:body>', (start) => start + paragraphs.join(''))
}
