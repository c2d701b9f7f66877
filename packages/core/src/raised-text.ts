/** A raised figure would read as a part of the one before it: 10⁶ as 106, and the note ¹ at 2023 as 20231. */
export const writeRaised = (text: string): string => text.replace(/^(\s*)([-−+]?\d)/, '$1^$2')
