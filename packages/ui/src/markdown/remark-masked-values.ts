/*
 * Adds a construct to the parser that reads a run of stars as plain text where SIGN_STARS matches
 * the run together with the signs around it.
 */
import { SIGN_STARS } from '@lumet/core/written-stars'
import type { Code, Construct, Extension } from 'micromark-util-types'
import type { Processor } from 'unified'

const STAR = 42
/**
 * Null is the end of the text, and codes below zero are line ends or tabs.
 */
const signOf = (code: Code) => (code !== null && code > 0 ? String.fromCodePoint(code) : '\n')

/** Stars that hide a part of a value, or raise it to a power. */
const maskedValue: Construct = {
  name: 'maskedValue',
  tokenize(effects, ok, nok) {
    let read = signOf(this.previous)
    return function stars(code) {
      if (code === STAR) {
        if (!read.endsWith('*')) effects.enter('data')
        read += '*'
        effects.consume(code)
        return stars
      }
      // After nok the parser goes back to the first star and may still read emphasis.
      if ((read + signOf(code)).search(SIGN_STARS) < 0) return nok(code)
      effects.exit('data')
      return ok(code)
    }
  },
}

export function remarkMaskedValues(this: Processor) {
  const data = this.data() as { micromarkExtensions?: Extension[] }
  ;(data.micromarkExtensions ??= []).push({ text: { [STAR]: maskedValue } })
}
