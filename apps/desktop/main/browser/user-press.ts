import { setTimeout as sleep } from 'node:timers/promises'
import type { PaneInput } from '../../shell/shell-types'
import type { BrowserInstance } from './browser-instances'
import { untilUnwatched } from './page/watch-input'

export type MouseInput = Extract<PaneInput, { x: number }>

const LOOK_MS = 20
/** Most drags are over by then. The end of a press may also get lost, as when its window closes. */
const HOLD_MS = 5000
const OUTSIDE = { x: -1, y: -1 }

/** Whether the user goes on with what they hold: they had it before an agent came, whose pointer would take it along. */
export const isHeld = ({ userPress }: BrowserInstance, event: PaneInput): boolean =>
  'x' in event && event.type !== 'mousePressed' && !!event.button && event.button === userPress?.button

/** Gives the user's event to the page, and knows from it what they hold there. */
export async function passOn(instance: BrowserInstance, event: PaneInput): Promise<void> {
  if ('x' in event && event.type === 'mousePressed') instance.userPress = event
  const { userPress } = instance
  const isOver = isHeld(instance, event) && 'type' in event && event.type === 'mouseReleased'
  try {
    const pane = await instance.pane
    // It would reach another thing in the next page.
    if (await untilUnwatched(pane)) await pane.input(event)
  } finally {
    // A double click may have begun the next one.
    if (isOver && instance.userPress === userPress) instance.userPress = undefined
  }
}

export async function untilLetGo(instance: BrowserInstance): Promise<void> {
  const end = Date.now() + HOLD_MS
  while (instance.userPress && Date.now() < end) await sleep(LOOK_MS)
  const { userPress } = instance
  if (userPress) await passOn(instance, { ...userPress, ...OUTSIDE, type: 'mouseReleased', buttons: 0 })
}
