import type { PaneInput } from '../shell/shell-types'

/** How a page of the app shows a pane of the browser, and works in it. None of it passes a server. */
export interface PaneView {
  /** Where an `<img>` finds the live picture. */
  getPictureUrl(id: string): Promise<string>
  /** Dropped while an agent is at work in the page. */
  sendInput(id: string, event: PaneInput): void
  /** Told how the mouse pointer looks over the page, by its name in CSS. */
  onPointer(id: string, callback: (pointer: string) => void): () => void
  /** Told the name of each file of the page's that has come into the user's folder of downloads. */
  onSaved(id: string, callback: (name: string) => void): () => void
  /** The same of those that broke off. */
  onNotSaved(id: string, callback: (name: string) => void): () => void
  /** Told what a button of the page has copied for the user. */
  onCopied(id: string, callback: (text: string) => void): () => void
  /** Gives what is selected in the page, and with `cut` takes it out. */
  copy(id: string, cut: boolean): Promise<string>
  /** Of a pane in a window of its own; docked ones have their place. */
  resize(id: string, width: number, height: number): void
}

export interface ToolbarState {
  url: string
  title: string
  isLoading: boolean
  canGoBack: boolean
  canGoForward: boolean
  themeColor: string | null
  presentation: 'window' | 'docked'
  dockExpanded: boolean
  /** What an agent does in the page now. */
  controlLabel: string | null
}

export interface MenuCloseNotice {
  reason?: 'renderer-close' | 'dock-toggle' | 'window-hide' | 'overlay-tap'
}

/** All that the page in a pane's own window has of the app. */
export interface BrowserToolbarApi extends PaneView {
  /** The pane in this window; empty when the page was opened without one. */
  readonly instanceId: string
  navigate(text: string): Promise<void>
  goBack(): Promise<void>
  goForward(): Promise<void>
  reload(): Promise<void>
  stop(): Promise<void>
  setMenuGeometry(open: boolean, height?: number): Promise<void>
  toggleDockExpanded(): Promise<void>
  hideWindow(): Promise<void>
  closeWindowEntirely(): Promise<void>
  onStateUpdate(callback: (state: ToolbarState) => void): () => void
  onThemeColor(callback: (color: string | null) => void): () => void
  onForceCloseMenu(callback: (notice: MenuCloseNotice) => void): () => void
}
