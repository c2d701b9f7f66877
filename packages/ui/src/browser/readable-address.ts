const ENCODED = /(?:%[89a-f][\da-f])+/gi
/** Others could pass for a part of the address that they are not, or be seen not at all. */
const LETTERS = /^[\p{L}\p{M}\p{N}]+$/u

/** The address as its readers write it: with letters of any language, which browsers give as numbers. */
export function toReadableAddress(url: string): string {
  return url.replace(ENCODED, (part) => {
    try {
      const text = decodeURIComponent(part)
      return LETTERS.test(text) ? text : part
    } catch {
      return part
    }
  })
}
