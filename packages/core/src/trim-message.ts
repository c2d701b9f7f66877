/** Takes the space around a message, but for what the first line of code needs to stand in line with the next ones. */
export function trimMessage(text: string): string {
  const trimmed = text.trim()
  return trimmed.includes('\n') ? text.trimEnd().replace(/^(?:[^\S\n]*\n)+/, '') : trimmed
}
