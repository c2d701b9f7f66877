export interface LinkTarget {
  kind: 'url' | 'file'
  target: string
}

const NEVER_OPENED = /^(javascript|vbscript|data|blob|about):/i

/** What a link of an answer leads to; agents write file paths as they come to mind. */
export function linkTarget(href: string): LinkTarget | undefined {
  const address = href.trim()
  if (address === '' || address.startsWith('#') || NEVER_OPENED.test(address)) return undefined
  const isFileAddress = /^file:\/\//i.test(address)
  const hasScheme = /^[a-z][a-z0-9+.-]+:(?!\d+(:\d+)?$)/i.test(address)
  if (hasScheme && !isFileAddress) return { kind: 'url', target: address }
  // A heading's name after a file's. What stands before a later extension is part of the name: "notes#2.md".
  const file = address.replace(/^file:\/\/(localhost)?/i, '').replace(/(?<=\.\w+)#[^./\\]*$/, '')
  const path = decode(file)
  return { kind: 'file', target: path.replace(/(#L\d+(-L?\d+)?|(:\d+){1,2})$/, '') }
}

function decode(path: string): string {
  try {
    return decodeURIComponent(path)
  } catch {
    return path
  }
}
