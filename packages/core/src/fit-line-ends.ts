const endAsOnWindows = (text: string) => text.replace(/(?<!\r)\n/g, '\r\n')

/**
 * Models end lines with a mere line feed. A file in which all end as on Windows keeps that. In one that has both, as after
 * a command has added a line, it depends on the `passage` that is meant.
 */
export function fitLineEnds(text: string, file: string, passage = ''): string {
  const isWindows = file.includes('\r\n') && !/(?<!\r)\n/.test(file)
  const isOnlySo = !file.includes(passage) && file.includes(endAsOnWindows(passage))
  return isWindows || isOnlySo ? endAsOnWindows(text) : text
}
