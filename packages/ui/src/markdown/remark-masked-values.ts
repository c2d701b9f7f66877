import type { Code, Construct, Extension } from 'micromark-util-types'
import type { Processor } from 'unified'

const STAR = 42
const isLetter = (code: Code) => code !== null && code > 0 && /[A-Za-z0-9@]/.test(String.fromCodePoint(code))

/** Stars hide a part of a value. Two such in a text would be marks, and 138****0001 become another number. */
const maskedValue: Construct = {
  name: 'maskedValue',
  tokenize(effects, ok, nok) {
    const fewest = isLetter(this.previous) ? 3 : 4
    let count = 0
    return function stars(code) {
      if (code === STAR) {
        if (count++ === 0) effects.enter('data')
        effects.consume(code)
        return stars
      }
      if (count < fewest || !isLetter(code)) return nok(code)
      effects.exit('data')
      return ok(code)
    }
  },
}

export function remarkMaskedValues(this: Processor) {
  const data = this.data() as { micromarkExtensions?: Extension[] }
  ;(data.micromarkExtensions ??= []).push({ text: { [STAR]: maskedValue } })
}
