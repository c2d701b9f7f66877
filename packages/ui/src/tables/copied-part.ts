/** What only a page can use, or doesn't show. In a table, the mark of a note would make 52 of a 5. */
const OF_PAGE =
  ':is(td, th) sup, button, input[type=search], svg, [role=img], .select-none, .sr-only, [role=status], [style*="display: none"], link, script'

/** What other programs would get several times, letter by letter, or not at all. */
export const DRAWN = '.katex, input[type=checkbox]'

/** A formula as it was written, and the box of a task as a sign: without it, what is open would read as done. */
export const writeDrawn = (part: Element) =>
  part instanceof HTMLInputElement
    ? part.checked
      ? '☑'
      : '☐'
    : (part.querySelector('annotation')?.textContent ?? '')

/** Users' messages: with their lines, which only a style keeps, and with the files that they name, which are buttons. */
function writeTyped(copy: Element | DocumentFragment): void {
  for (const button of copy.querySelectorAll('[role=article] button')) {
    button.replaceWith(button.textContent, button.closest('.whitespace-pre-wrap') ? '' : ' ')
  }
  for (const message of copy.querySelectorAll('[role=article] .whitespace-pre-wrap')) {
    for (const text of [...message.childNodes].filter((node) => node instanceof Text)) {
      text.replaceWith(
        ...text.data.split('\n').flatMap((line, i) => (i > 0 ? [document.createElement('br'), line] : line)),
      )
    }
  }
}

/** Makes a copy of what a page shows fit for other programs. */
export function cleanCopy(copy: Element | DocumentFragment): void {
  writeTyped(copy)
  for (const part of copy.querySelectorAll(DRAWN)) part.replaceWith(writeDrawn(part))
  copy.querySelectorAll(OF_PAGE).forEach((part) => part.remove())
  // The colors of a dark page can hardly be read on a letter's white.
  copy
    .querySelectorAll<HTMLElement>('.code-line [style], .diff-line [style]')
    .forEach(({ style }) => style.removeProperty('color'))
}
