const SEPARATORS = /[/\\]/

export const getPathBasename = (path: string) => path.split(SEPARATORS).at(-1) ?? ''

/** From the home folder on, where it lies in there. */
export function shortenHome(path: string, homeDir?: string): string {
  if (!homeDir || !path.startsWith(homeDir)) return path
  const rest = path.slice(homeDir.length)
  return rest === '' || SEPARATORS.test(rest[0]!) ? `~${rest}` : path
}
