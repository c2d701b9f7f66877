import { NEVER_FIRST, NEVER_LAST } from '@lumet/core/written-stars'
import { cjkFriendlyExtension } from 'micromark-extension-cjk-friendly'
import type { Code, Construct } from 'micromark-util-types'
import { characterOf, readStarsAs, STAR } from './read-stars'

const { [STAR]: emphasis } = cjkFriendlyExtension().text as Record<number, Construct>

const FIRST = new RegExp(NEVER_FIRST)
const LAST = new RegExp(NEVER_LAST)

/**
 * Markdown waits for blanks around stars beside a sign, and Chinese has none: 开启MySQL**“慢查询”**日志. Here they begin and end
 * bold text wherever the next or last sign may. One that can do both also never ends what two began: **5*(1+2)**.
 */
export const remarkBoldMarks = readStarsAs({
  ...emphasis!,
  tokenize(effects, ok, nok) {
    const { previous } = this
    const setEnds = (next: Code) => {
      const [, stars] = this.events.at(-1)!
      stars._open = !FIRST.test(characterOf(next))
      stars._close = !LAST.test(characterOf(previous))
      return ok(next)
    }
    return emphasis!.tokenize.call(this, effects, setEnds, nok)
  },
})
