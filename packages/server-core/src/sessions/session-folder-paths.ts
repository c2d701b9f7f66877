/** Lets all paths into one session's folder lead into another's. */
export function replaceFolder<T>(value: T, oldFolder: string, newFolder: string): T {
  const [oldText, newText] = [oldFolder, newFolder].map((path) => JSON.stringify(path).slice(1, -1))
  const pattern = oldText!.replace(/[^\w/-]/g, '\\$&')
  // Another folder's name may begin with this one's.
  const text = JSON.stringify(value).replace(new RegExp(`${pattern}(?![\\w-])`, 'g'), () => newText!)
  return JSON.parse(text) as T
}
