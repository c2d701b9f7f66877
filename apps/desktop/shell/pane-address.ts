/** Answers for a file that a page or one of its frames leads to. */
export type AllowFile = (url: string) => Promise<boolean>

const WEB = /^(https?|about|blob|data):/i

/**
 * Whether a document of a pane may come from there. All else would show the browser's own pages, or ask the user a
 * question that nobody sees.
 */
export async function mayOpen(url: string, allowFile: AllowFile): Promise<boolean> {
  return WEB.test(url) || (/^file:/i.test(url) && (await allowFile(url)))
}
