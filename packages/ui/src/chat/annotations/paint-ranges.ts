/** Painted by the browser over the text as it stands, see theme/annotations in the chat's styles. */
export type PaintName =
  'annotation' | 'annotation-note' | 'annotation-draft' | 'search-passive' | 'search-active'

/** Colours the ranges until the returned function is called. */
export function paintRanges(name: PaintName, ranges: readonly Range[]): () => void {
  const highlight = CSS.highlights.get(name) ?? new Highlight()
  CSS.highlights.set(name, highlight)
  for (const range of ranges) highlight.add(range)
  return () => {
    for (const range of ranges) highlight.delete(range)
  }
}
