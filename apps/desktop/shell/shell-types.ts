import type {
  ConfirmDialogResult,
  ConfirmDialogSpec,
  FileDialogResult,
  FileDialogSpec,
} from '@lumet/shared/protocol/client-capabilities'
import type { NetworkProxySettings } from '@lumet/shared/config/config-types'

/**
 * All that the main process uses of the desktop: windows, dialogs, signals and browser panes.
 * `createShell` makes it. The other end of `handle`, `handleSync` and `send` is `page/page-link.ts`.
 */
export interface Shell {
  readonly isPackaged: boolean
  readonly appPath: string
  readonly resourcesPath: string
  readonly version: string

  /** The origin that all pages of the app share; known once the shell has started. */
  pageOrigin(): string
  /** Fails with a `ShellError` that says what to do when there is no display or no browser. */
  start(): Promise<void>
  /** False when another instance runs already; that one has then been given this one's arguments. */
  lock(onArgv: (argv: string[]) => boolean): Promise<boolean>
  /** Makes the system open addresses of the scheme with this app. */
  registerScheme(scheme: string): Promise<void>
  /** Both close every window and pane and end this process. */
  quit(): void
  relaunch(): void

  /** `page` is a file of the built pages, such as "index.html". Resolves before the page has loaded. */
  open(options: WindowOptions): Promise<Win>
  focused(): Win | null
  windows(): Win[]

  /** Answers a page's `call` and takes its `tell`. What pages send is unchecked. */
  handle(name: string, handler: WindowHandler): void
  /** Answers a page's `ask`: the page stands still until then. */
  handleSync(name: string, handler: WindowHandler): void

  /** Hears every address that a page wants opened outside its window. Nothing has checked it yet. */
  onLink(listener: (window: Win, url: string) => void): void

  openExternal(url: string): Promise<void>
  /** Resolves with the system's error text, empty when the path was opened. */
  openPath(path: string): Promise<string>
  showItem(path: string): void
  messageBox(window: Win, spec: ConfirmDialogSpec): Promise<ConfirmDialogResult>
  /** Gives nothing when the user cancels. */
  askForTexts(window: Win, spec: ConfirmDialogSpec, asked: AskedText[]): Promise<string[] | undefined>
  openDialog(window: Win, spec: FileDialogSpec): Promise<FileDialogResult>
  notify(notification: { title: string; body: string; onClick: () => void }): Promise<void>
  setBadge(count: number): Promise<void>
  keepAwake(on: boolean): void

  dark(): boolean
  onDark(listener: (dark: boolean) => void): () => void
  allowMicrophone(on: boolean): void
  /** Open panes end, because their browser starts anew; windows follow at the next start. */
  setProxy(settings: NetworkProxySettings): Promise<void>
  /** Answers the pictures and requests that pages address to a scheme of the app's own. */
  serveScheme(scheme: string, answer: (url: string) => Promise<Reply>): void

  /** A browser page of its own process, kept apart from the windows. */
  openPane(host: PaneHost): Promise<Pane>
}

export interface Win {
  readonly id: number
  readonly alive: boolean
  readonly url: string
  bounds(): Promise<Bounds>
  setBounds(bounds: Partial<Bounds>): void
  minimize(): void
  maximize(): void
  isMaximized(): Promise<boolean>
  restore(): void
  focus(): void
  destroy(): void
  reload(): void
  /** Lost while the page loads. */
  send(name: string, ...args: unknown[]): void
  edit(command: EditCommand): void
  /** One step larger or smaller; 0 goes back to full size. */
  zoom(step: 1 | -1 | 0): void
  devTools(): void
  on(event: WindowEvent, listener: () => void): () => void
  /** Lets the page open a picture-in-picture window within the next seconds: a small one above all others. */
  allowSmallWindow(): Promise<void>
  placeSmallWindow(bounds: Partial<Bounds>): void
}

export interface AskedText {
  label: string
  value?: string
  isSecret?: boolean
}

/** What a pane asks and tells. */
export interface PaneHost {
  /** Asked for each file that a page or a frame leads to. */
  allowFile: (url: string) => Promise<boolean>
  /** The page has opened a window of a size of its own. */
  onPopup: (pane: Pane, size: { width: number; height: number }) => void
  /** The user followed a link to another program. */
  onLink?: (url: string) => void
  /** A file that the page sends has begun, or has ended. */
  onDownload?: (download: PaneDownload) => void
  /** The page sends a file that nobody asked for by a click. Without it, such files are refused. */
  mayDownload?: (download: PaneDownload) => Promise<boolean>
  /** A site, or the proxy, asks who the user is before it answers. Without a name, the page shows its refusal. */
  onSignIn?: (
    origin: string,
    requestId: string,
  ) => Promise<{ username: string; password: string } | undefined>
}

export interface PaneDownload {
  id: string
  name: string
  url: string
  state: 'running' | 'completed' | 'canceled'
  /** Nobody asked for it, or the user didn't want it. */
  isRefused?: boolean
  /** Where it lies once it is there. */
  path?: string
}

export interface Pane {
  /** Where an `<img>` of the app's own pages finds the live picture. */
  readonly pictureUrl: string
  resize(width: number, height: number): void
  input(event: PaneInput): Promise<void>
  /** How often somebody has clicked, typed or gone elsewhere in it: what a page does beyond that, it does by itself. */
  readonly acts: number
  noteAct(): void
  /** Turns on a domain of the protocol, in frames that come later too. */
  enable(domain: string): Promise<void>
  /** The frames that run in processes of their own, and are asked apart from the page. */
  readonly frameIds: string[]
  protocol<Result = unknown>(method: string, params?: object, frameId?: string): Promise<Result>
  onProtocolEvent(
    listener: (method: string, params: Record<string, unknown>, frameId?: string) => void,
  ): () => void
  onClosed(listener: () => void): () => void
  close(): void
}

export interface WindowOptions {
  page: string
  query: Record<string, string>
  width: number
  height: number
}

export type WindowHandler = (window: Win, ...args: unknown[]) => unknown

/** `closeKey`: the user pressed the close shortcut; the window stays open until it is destroyed. */
export type WindowEvent = 'focus' | 'blur' | 'closeKey' | 'closed'

export type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll'

/** In pixels of the screen, the frame included. */
export interface Bounds {
  x: number
  y: number
  width: number
  height: number
}

export interface Reply {
  status: number
  headers?: Record<string, string>
  body?: Uint8Array | string
}

/** Shift 8, Meta 4, Control 2, Alt 1, added up. */
type Modifiers = number

export type PaneInput =
  | {
      type: 'mousePressed' | 'mouseReleased' | 'mouseMoved' | 'mouseWheel'
      x: number
      y: number
      button?: 'none' | 'left' | 'middle' | 'right'
      buttons?: number
      clickCount?: number
      deltaX?: number
      deltaY?: number
      modifiers?: Modifiers
    }
  | {
      type: 'keyDown' | 'rawKeyDown' | 'keyUp'
      key: string
      code: string
      text?: string
      windowsVirtualKeyCode?: number
      modifiers?: Modifiers
      /** What the system would make of the keys, such as "copy". */
      commands?: string[]
    }
  /** Text as an input method gives it. */
  | { insert: string }
  | { paste: string }
  /** What an input method shows until the word is chosen, as it does for Chinese; empty when it is given up. */
  | { compose: string }

/** A failure that the user can mend; its message says how. */
export class ShellError extends Error {}
