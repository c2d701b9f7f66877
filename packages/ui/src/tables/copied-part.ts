/** What only a page can use, or doesn't show. The mark of a note would make 52 of a 5. */
const OF_PAGE =
  'sup, button, input[type=search], svg, [role=img], .select-none, .sr-only, [role=status], [style*="display: none"], link, script'

/** Makes a copy of what a page shows fit for other programs: each formula as it was written, which else comes several times. */
export function cleanCopy(copy: Element | DocumentFragment): void {
  for (const formula of copy.querySelectorAll('.katex')) {
    formula.replaceWith(formula.querySelector('annotation')?.textContent ?? '')
  }
  copy.querySelectorAll(OF_PAGE).forEach((part) => part.remove())
}
