import { NEVER_FIRST, NEVER_LAST } from '@lumet/core/written-stars'
import { cjkFriendlyExtension } from 'micromark-extension-cjk-friendly'
import type { Code, Construct, Extension } from 'micromark-util-types'
import type { Processor } from 'unified'

const STAR = 42
const { [STAR]: emphasis } = cjkFriendlyExtension().text as Record<number, Construct>

const FIRST = new RegExp(NEVER_FIRST)
const LAST = new RegExp(NEVER_LAST)
const isNone = (code: Code, signs: RegExp) =>
  code !== null && code > 0 && !signs.test(String.fromCodePoint(code))

/**
 * Markdown waits for blanks around stars beside a sign, and Chinese has none: 开启MySQL**“慢查询”**日志. Here they begin and end
 * bold text wherever the next or last sign may. One that can do both also never ends what two began: **5*(1+2)**.
 */
const boldMarks: Construct = {
  ...emphasis!,
  tokenize(effects, ok, nok) {
    const { previous } = this
    const setEnds = (next: Code) => {
      const [, stars] = this.events.at(-1)!
      stars._open = isNone(next, FIRST)
      stars._close = isNone(previous, LAST)
      return ok(next)
    }
    return emphasis!.tokenize.call(this, effects, setEnds, nok)
  },
}

export function remarkBoldMarks(this: Processor) {
  const data = this.data() as { micromarkExtensions?: Extension[] }
  ;(data.micromarkExtensions ??= []).push({ text: { [STAR]: boldMarks } })
}
