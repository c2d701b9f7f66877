/** The text as a part of a regular expression, of this language or of ripgrep, that finds just that. */
export function escapePattern(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
}
