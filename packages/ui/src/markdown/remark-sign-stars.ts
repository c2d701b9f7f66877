import { SIGN_STARS } from '@lumet/core/written-stars'
import { characterOf, readStarsAs, STAR } from './read-stars'

/** Stars that hide a part of a value, or raise it to a power. */
export const remarkSignStars = readStarsAs({
  name: 'signStars',
  tokenize(effects, ok, nok) {
    let read = characterOf(this.previous)
    return function stars(code) {
      if (code === STAR) {
        if (!read.endsWith('*')) effects.enter('data')
        read += '*'
        effects.consume(code)
        return stars
      }
      if ((read + characterOf(code)).search(SIGN_STARS) < 0) return nok(code)
      effects.exit('data')
      return ok(code)
    }
  },
})
