/** The page and the server may run on different systems. */
export function isAbsoluteDraftPath(path: string): boolean {
  return /^(\/|[a-z]:[/\\])/i.test(path)
}
