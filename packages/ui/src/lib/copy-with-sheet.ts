export interface Copied {
  text: string
  /** For spreadsheets, which prefer it to the text. */
  sheet?: string
}

/** What copies a text or, when asked for it, also its cells. */
export type CopySource = string | (() => string | Copied)

/** Written straight to the clipboard, the cells would lose the marks by which spreadsheets know figures. */
export async function copyWithSheet({ text, sheet }: Copied): Promise<void> {
  if (sheet === undefined) return navigator.clipboard.writeText(text)
  const fill = (event: ClipboardEvent) => {
    event.preventDefault()
    event.stopImmediatePropagation()
    event.clipboardData?.setData('text/plain', text)
    event.clipboardData?.setData('text/html', sheet)
  }
  window.addEventListener('copy', fill, { capture: true })
  document.execCommand('copy')
  window.removeEventListener('copy', fill, { capture: true })
}
