import type { Code, Construct, Extension } from 'micromark-util-types'
import type { Processor } from 'unified'

export const STAR = 42

/** Ends of lines and of the text have no characters of their own. */
export const characterOf = (code: Code) => (code !== null && code > 0 ? String.fromCodePoint(code) : '\n')

/** A plugin by which Markdown reads its stars in this way first. */
export const readStarsAs = (construct: Construct) =>
  function (this: Processor): void {
    const data = this.data() as { micromarkExtensions?: Extension[] }
    ;(data.micromarkExtensions ??= []).push({ text: { [STAR]: construct } })
  }
