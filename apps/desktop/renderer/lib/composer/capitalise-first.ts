/** The text with its letter as a capital if that is all there is: somebody has begun to write. */
export function capitaliseFirst(text: string): string {
  const capital = text.toLocaleUpperCase()
  return text.length === 1 && capital.length === 1 ? capital : text
}
