import type { BrowserPageOperations } from '@lumet/shared/protocol/browser-page'

type Operation = keyof BrowserPageOperations

/** They show the agent which page it has. */
const LOOKS: Operation[] = ['navigate', 'getAccessibilitySnapshot', 'screenshot', 'screenshotRegion']
/** They name nothing that only one page has, and would do something in any. */
const ACTS_ANYWHERE: Operation[] = [
  'clickAtCoordinates',
  'drag',
  'typeText',
  'sendKey',
  'evaluate',
  'goBack',
  'goForward',
]

interface SeenPage {
  instanceId: string
  url?: string
  /** Between the agent's turns, the user or another agent has gone on to another page there. */
  isLeft?: boolean
}

/** The page that each session's agent has seen last. It may also be closed at any time. */
const seenPages = new WeakMap<object, SeenPage>()

export const findSeenId = (session: object): string | undefined => seenPages.get(session)?.instanceId

export function noteSeen(session: object, page: SeenPage): void {
  seenPages.set(session, page)
}

export function forgetSeen(session: object): void {
  seenPages.delete(session)
}

/** Before the operation: fails when it could do in this page what was meant for another one. */
export function requireSeen(
  session: object,
  operation: Operation,
  { instanceId, url, isBack }: { instanceId: string; url?: string; isBack: boolean },
): void {
  const seen = seenPages.get(session)
  if (seen && isBack && seen.url !== url) seen.isLeft = true
  if (LOOKS.includes(operation)) noteSeen(session, { instanceId })
  else if (ACTS_ANYWHERE.includes(operation) && (seen?.instanceId !== instanceId || seen.isLeft)) {
    throw new Error(
      `Nothing was done: you have not seen the page that ${instanceId} shows now. Take a snapshot first.`,
    )
  }
}

/** After it: the agent knows where it has led. */
export function noteAddress(session: object, instanceId: string, url?: string): void {
  const seen = seenPages.get(session)
  if (seen?.instanceId === instanceId) seen.url = url
}
