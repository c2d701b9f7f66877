import type { ConfirmDialogSpec } from '@lumet/shared/protocol/client-capabilities'
import type { AskedText } from '../shell-types'
import type { DialogAnswer } from './confirm-dialog'

/** What the main process puts before the page script. */
export interface PageBoot {
  windowId: number
  /** The only origin whose pages get the link to the main process. */
  origin: string
  /** Names this window in blocking requests. */
  key: string
  /** The page's secret name for its `PageReceiver`. */
  receiver: string
}

/** The function that the debugger gives to every document; page scripts never get to see it. */
export const SEND_BINDING = '__shellSend'

export const ASK_PATH = '/ask'
export const KEY_HEADER = 'x-window-key'
/** Where every window begins. */
export const OPEN_PATH = '/open'
export const ICON_PATH = '/app-icon'

export type PageMessage =
  | { kind: 'call'; id: number; name: string; args: unknown[] }
  | { kind: 'tell'; name: string; args: unknown[] }
  | PageSignal

/** What the shell itself hears from its pages. */
export type PageSignal =
  | { kind: 'loaded' }
  | { kind: 'focus'; focused: boolean }
  | { kind: 'visibility'; hidden: boolean; focused: boolean }
  | { kind: 'dark'; dark: boolean }
  | { kind: 'closeKey' }
  /** A frame got or lost the focus, of which the page itself hears nothing. */
  | { kind: 'frameFocus' }
  | { kind: 'link'; url: string }
  | { kind: 'notificationClick'; id: number }
  | { kind: 'files'; id: number; count: number }

export type CallResult = { value: unknown } | { error: string }

/** What the main process calls in a page. */
export interface PageReceiver {
  answer(id: number, result: CallResult): void
  hear(name: string, args: unknown[]): void
  confirm(spec: ConfirmDialogSpec, asked?: AskedText[]): Promise<DialogAnswer>
  notify(id: number, title: string, body: string): void
  keepAwake(on: boolean): void
  reportFocus(): void
  file(id: number, index: number): File
  filePaths(id: number, paths: (string | null)[]): void
}
