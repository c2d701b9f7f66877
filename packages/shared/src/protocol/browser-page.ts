/** One line of a page as its structure reads. */
export interface PageElement {
  /** Names the element in later calls; absent for plain text. */
  ref?: string
  role: string
  name: string
  value?: string
  /** Such as "checked" or "disabled". */
  states?: string[]
  /** How deep it stands below the page. */
  depth: number
  /** What else stands in its row, where the agent is told of it without that. */
  row?: string
}

export interface PageSnapshot {
  url: string
  title: string
  elements: PageElement[]
  /** Its end has not come, or never will, since the line was cut. */
  isPart?: boolean
  /** A table or list has more rows than stand in the page: it draws those that are scrolled to. */
  hasUndrawnRows?: boolean
  /** What the agent's last act has sent is not answered yet. */
  isSending?: boolean
  /** In base64, for a page that is no more than a document such as a PDF. */
  file?: { mimeType: string; data: string }
}

export interface PagePicture {
  /** In base64. */
  data: string
  mimeType: string
  /** With an annotated picture: what the labels in it stand for. */
  labels?: PageElement[]
  /** As in a snapshot. */
  isSending?: boolean
}

export interface ScreenshotOptions {
  /** Shows each element's reference over it. */
  annotated?: boolean
}

export type ScreenshotRegion =
  | { x: number; y: number; width: number; height: number }
  | { ref: string; padding?: number }
  | { selector: string; padding?: number }

export interface ConsoleEntry {
  /** Such as "log", "warning" or "error". */
  level: string
  text: string
}

/** A request without its headers and bodies, which may hold secrets. */
export interface NetworkEntry {
  method: string
  url: string
  type: string
  status?: number
  error?: string
}

export interface PageDownload {
  name: string
  url: string
  state: 'running' | 'completed' | 'canceled'
  /** Where it lies once it is there. */
  path?: string
  /** The agent was told of it when it last asked. */
  isKnown?: boolean
}

export interface SecurityChallenge {
  detected: boolean
  provider: string
  signals: string[]
}

export interface PageClickOptions {
  waitFor?: 'network-idle'
  timeoutMs?: number
}

export type ScrollDirection = 'up' | 'down' | 'left' | 'right'

/** What an agent is told of a page's elements. `readRow` gives the text by which people know one, such as that of its row. */
export type ChooseElements = (
  elements: PageElement[],
  readRow: (element: PageElement) => string | undefined,
) => PageElement[]

/** What can be done in a page of the built-in browser. */
export interface BrowserPageOperations {
  /** Takes an address, or words to search for. */
  navigate: (text: string) => Promise<{ url: string; title: string }>
  getAccessibilitySnapshot: (choose?: ChooseElements) => Promise<PageSnapshot>
  /** Fails, and clicks nothing, when something else lies over the element. */
  clickElement: (ref: string, options?: PageClickOptions) => Promise<void>
  clickAtCoordinates: (x: number, y: number) => Promise<void>
  drag: (x1: number, y1: number, x2: number, y2: number) => Promise<void>
  /** Gives what the field holds then, where that is another text. */
  fillElement: (ref: string, value: string) => Promise<string | undefined>
  typeText: (text: string) => Promise<void>
  /** By its value or by the text that it shows; gives that text. */
  selectOption: (ref: string, value: string) => Promise<string>
  setClipboard: (text: string) => Promise<void>
  getClipboard: () => Promise<string>
  screenshot: (options?: ScreenshotOptions) => Promise<PagePicture>
  screenshotRegion: (region: ScreenshotRegion) => Promise<PagePicture>
  getConsoleLogs: (options?: { limit?: number }) => Promise<ConsoleEntry[]>
  getNetworkLogs: (options?: { limit?: number }) => Promise<NetworkEntry[]>
  windowResize: (width: number, height: number) => Promise<{ width: number; height: number }>
  waitFor: (condition: { state: 'network-idle' } | { text: string }, timeoutMs?: number) => Promise<void>
  /** Such as "Enter" or "Control+A". */
  sendKey: (key: string) => Promise<void>
  /** With `wait`, those that still run are waited for. */
  getDownloads: (options?: { wait?: boolean }) => Promise<PageDownload[]>
  uploadFile: (ref: string, paths: string[]) => Promise<void>
  scroll: (direction: ScrollDirection, pixels?: number) => Promise<void>
  goBack: () => Promise<void>
  goForward: () => Promise<void>
  evaluate: (expression: string) => Promise<unknown>
  detectSecurityChallenge: () => Promise<SecurityChallenge>
}
