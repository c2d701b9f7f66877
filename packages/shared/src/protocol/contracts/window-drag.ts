/*
 * Types the three window-drag calls, two of which carry a screen position, and ties each to its
 * channel name.
 */
import { localCall } from '../contract'

export const WINDOW_DRAG = {
  beginWindowDrag: localCall<(screenX: number, screenY: number) => Promise<void>>('window:beginDrag'),
  moveWindowDrag: localCall<(screenX: number, screenY: number) => Promise<void>>('window:moveDrag'),
  endWindowDrag: localCall<() => Promise<void>>('window:endDrag'),
}
