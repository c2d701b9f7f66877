/** Files that a text names without a whole path lie in its folder: for an answer, the session's own. */
export function resolveBlockPath(path: string, folder?: string): string {
  const isWhole = /^([/\\~]|[a-z]:|[a-z][a-z0-9+.-]+:)/i.test(path)
  if (isWhole || !folder) return path
  const [steps = ''] = /^(\.\.?[/\\])*/.exec(path) ?? []
  const up = steps.split('..').length - 1
  const parts = folder.replace(/[/\\]+$/, '').split(/(?=[/\\])/)
  return `${parts.slice(0, parts.length - up).join('')}/${path.slice(steps.length)}`
}

/** Reads a named file from the first of the folders that has it, and tells where it was. */
export async function readNamedFile<T>(
  name: string,
  folders: (string | undefined)[],
  read: (path: string) => Promise<T>,
): Promise<{ value: T; path: string }> {
  const [first, ...others] = folders.filter((folder) => folder !== undefined)
  const path = resolveBlockPath(name, first)
  try {
    return { value: await read(path), path }
  } catch (error) {
    // A whole path is the same in each folder.
    if (others.length === 0 || path === name) throw error
    return readNamedFile(name, others, read).catch(() => Promise.reject(error as Error))
  }
}
