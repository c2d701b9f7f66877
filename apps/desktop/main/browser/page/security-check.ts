/*
 * Looks for signs that the page is checking for a person: visible frames whose address fits a
 * known service, and a title that opens with a typical phrase. Either sign alone is enough, and
 * each one found is listed in `signals`.
 */
import type { SecurityChallenge } from '@lumet/shared/protocol/browser-page'
import type { Pane } from '../../../shell/shell-types'
import { evaluate } from './evaluate'

/** Services that test whether a person sits there, by the addresses of their frames. */
const SERVICES: [name: string, frame: RegExp][] = [
  ['cloudflare', /challenges\.cloudflare\.com/],
  ['hcaptcha', /hcaptcha\.com\/.*(challenge|checkbox)/],
  ['recaptcha', /recaptcha\/(api2|enterprise)\/bframe/],
  ['arkose', /(arkoselabs|funcaptcha)\.com/],
  ['datadome', /captcha-delivery\.com/],
]
/**
 * Anchored at the start only: "Just a moment..." fits, "Wait just a moment" doesn't.
 */
const TITLE = /^(just a moment|attention required|verify you are human|are you a robot|security check)/i

const READ_PAGE = `({
  title: document.title,
  frames: [...document.querySelectorAll('iframe')]
    .filter((frame) => frame.checkVisibility({ visibilityProperty: true, opacityProperty: true }) && frame.offsetHeight > 20)
    .map((frame) => frame.src),
})`

/** Whether the page wants a person to prove that they are one. */
export async function findSecurityCheck(pane: Pane): Promise<SecurityChallenge> {
  const { title, frames } = await evaluate<{ title: string; frames: string[] }>(pane, READ_PAGE)
  const found = SERVICES.filter(([, address]) => frames.some((frame) => address.test(frame)))
  const signals = [
    ...found.map(([name]) => `frame of ${name}`),
    ...(TITLE.test(title) ? [`title "${title}"`] : []),
  ]
  // With several services found, the order of `SERVICES` decides, not that of the page. A title
  // alone gives 'unknown'.
  return {
    detected: signals.length > 0,
    provider: found[0]?.[0] ?? (signals.length > 0 ? 'unknown' : 'none'),
    signals,
  }
}
