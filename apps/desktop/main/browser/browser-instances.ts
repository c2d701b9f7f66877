import { errorText } from '@lumet/core/error-text'
import { i18n } from '@lumet/shared/i18n/setup'
import type { PageDownload } from '@lumet/shared/protocol/browser-page'
import type { ConfirmDialogSpec, FileDialogSpec } from '@lumet/shared/protocol/client-capabilities'
import type {
  BrowserInstanceInfo,
  BrowserPresentation,
  DockArea,
} from '@lumet/shared/protocol/contracts/browser-pane'
import { chooseFiles, type FileChoice } from '../../shell/choose-files'
import type { AskedText, Pane, PaneHost, Shell, Win } from '../../shell/shell-types'
import { windowLog } from '../logs/main-log'
import type { WindowManager } from '../windows/window-manager'
import {
  answerDialog,
  createDialogLimit,
  createSilencer,
  nameSite,
  noteFileChoice,
  question,
  type PageDialog,
  type UserAnswer,
} from './page-dialogs'
import { followForms } from './page/sent-forms'
import { followPage } from './follow-page'
import { ElementRefs } from './page/element-refs'
import { PageJournal } from './page/journal'
import { freeFromScript } from './page/page-limits'
import type { MouseInput } from './user-press'

export interface BrowserInstance {
  /** As every window sees it. */
  info: BrowserInstanceInfo
  pane: Promise<Pane>
  refs: ElementRefs
  journal: PageJournal
  downloads: Map<string, PageDownload>
  /** Whether the page may ask its user once more. */
  mayAsk: ReturnType<typeof createDialogLimit>
  /** The user's answer for all files that the page sends by itself. */
  moreDownloads?: Promise<boolean>
  hasCrashed: boolean
  /** The user has typed into the page, and no agent was told yet that it would be lost. */
  hasUserText: boolean
  /** What the user holds with the mouse. */
  userPress?: MouseInput
  /** Until then, keys are meant for where the user typed when an agent brought the page to the front. */
  strayKeysUntil: number
  /** How often agents have left it: one that is stopped and comes back has another turn. */
  agentTurns: number
  /** Of its own window, the toolbar included. */
  windowSize: { width: number; height: number }
  /** The window that it is docked in. */
  dockWindow?: Win
  /** Where the user is closing it: there it may ask them once, though it is hidden or its window is gone. */
  closingWindow?: Win
  /** The window that shows nothing else, while it is on show. */
  ownWindow?: Promise<Win>
}

export interface BrowserEvents {
  changed(instance: BrowserInstance): void
  removed(id: string): void
  interacted(id: string): void
  /** The mouse pointer looks otherwise over the page. */
  pointed?(instance: BrowserInstance, pointer: string): void
  /** The page has copied something for the user. */
  copied?(instance: BrowserInstance): void
  /** A file of the page's lies in the user's folder of downloads. */
  saved?(instance: BrowserInstance, name: string): void
  /** Its site, the line or the disk has failed before such a file was whole. */
  notSaved?(instance: BrowserInstance, name: string): void
}

/** After such a pause, the user has seen what is in front of them. */
export const TYPING_PAUSE_MS = 1000

const WINDOW_SIZE = { width: 1200, height: 860 }
const TOOLBAR_HEIGHT = 48

/** Owns the pages of the built-in browser, and where each is shown. */
export class BrowserInstances {
  readonly #instances = new Map<string, BrowserInstance>()
  readonly #listeners = new Set<BrowserEvents>()
  readonly #shell: Shell
  readonly #windows: WindowManager
  readonly #allowFile: PaneHost['allowFile']
  readonly #onLink: (url: string) => void
  #lastId = 0

  constructor(host: {
    shell: Shell
    windows: WindowManager
    allowFile: PaneHost['allowFile']
    onLink: (url: string) => void
  }) {
    this.#shell = host.shell
    this.#windows = host.windows
    this.#allowFile = host.allowFile
    this.#onLink = host.onLink
  }

  all(): BrowserInstance[] {
    return [...this.#instances.values()]
  }

  find(id: string): BrowserInstance | undefined {
    return this.#instances.get(id)
  }

  /** Fails in the words that agents and pages get to read. */
  get(id: string): BrowserInstance {
    const instance = this.find(id)
    if (!instance) throw new Error(`Browser instance not found: ${id}`)
    return instance
  }

  listen(listener: BrowserEvents): () => void {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  create(options: { id?: string; presentation?: BrowserPresentation; pane?: Pane } = {}): BrowserInstance {
    const { id = `browser-${++this.#lastId}`, presentation = 'window' } = options
    const instance: BrowserInstance = {
      info: {
        id,
        url: '',
        title: '',
        favicon: null,
        isLoading: false,
        canGoBack: false,
        canGoForward: false,
        boundSessionId: null,
        ownerType: 'manual',
        ownerSessionId: null,
        isVisible: false,
        dadudControlActive: false,
        themeColor: null,
        presentation,
        dockExpanded: false,
      },
      pane: options.pane ? Promise.resolve(options.pane) : this.#openPane(() => instance),
      refs: new ElementRefs(),
      journal: new PageJournal(),
      downloads: new Map(),
      mayAsk: createDialogLimit(),
      hasCrashed: false,
      hasUserText: false,
      strayKeysUntil: 0,
      agentTurns: 0,
      windowSize: WINDOW_SIZE,
    }
    this.#instances.set(id, instance)
    instance.pane.then(
      (pane) => this.#follow(instance, pane),
      (error) => {
        windowLog.error(`[browser-pane] ${id} could not open:`, errorText(error))
        this.#remove(instance)
      },
    )
    this.changed(instance)
    return instance
  }

  change(instance: BrowserInstance, fields: Partial<BrowserInstanceInfo>): void {
    const entries = Object.entries(fields) as [keyof BrowserInstanceInfo, unknown][]
    if (entries.every(([name, value]) => instance.info[name] === value)) return
    instance.info = { ...instance.info, ...fields }
    this.changed(instance)
  }

  changed(instance: BrowserInstance): void {
    if (!this.#instances.has(instance.info.id)) return
    for (const listener of this.#listeners) listener.changed(instance)
  }

  interacted(id: string): void {
    for (const listener of this.#listeners) listener.interacted(id)
  }

  /** Docked panes stand in the window that asked for them last. */
  show(instance: BrowserInstance, asking?: Win): void {
    if (instance.info.presentation === 'docked') {
      const window =
        asking ?? (instance.dockWindow?.alive ? instance.dockWindow : this.#windows.getLastActiveWindow())
      if (!window) return
      const isMoved = instance.dockWindow !== window
      instance.dockWindow = window
      window.focus()
      if (instance.info.isVisible && isMoved) this.changed(instance)
    } else if (instance.ownWindow) {
      void instance.ownWindow.then((window) => window.focus())
    } else this.#openWindow(instance)
    this.change(instance, { isVisible: true })
  }

  hide(instance: BrowserInstance): void {
    this.change(instance, { isVisible: false })
    this.#closeWindow(instance)
  }

  present(instance: BrowserInstance, presentation: BrowserPresentation): void {
    if (instance.info.presentation === presentation) return
    this.#closeWindow(instance)
    this.change(instance, { presentation, isVisible: false })
  }

  async dock(instance: BrowserInstance, window: Win, area: DockArea): Promise<void> {
    const [width, height] = [area.width, area.height].map((value) => Math.max(0, Math.round(value) || 0))
    this.present(instance, 'docked')
    instance.dockWindow = window
    if (!width || !height) return
    this.change(instance, { isVisible: true })
    ;(await instance.pane).resize(width, height)
  }

  /** For the user, whom the page may ask first whether to lose what they have typed. */
  async close(instance: BrowserInstance, asking?: Win): Promise<void> {
    if (instance.hasCrashed) return this.destroy(instance)
    instance.closingWindow = asking
    try {
      const pane = await instance.pane
      await freeFromScript(pane)
      await pane.protocol('Page.close')
    } catch {
      // It has closed already.
    }
  }

  /** Whether an agent is to be told that what the user has typed would be lost. It is told once. */
  takeUserText(instance: BrowserInstance): boolean {
    const { hasUserText } = instance
    instance.hasUserText = false
    return hasUserText
  }

  destroy(instance: BrowserInstance): void {
    this.#remove(instance)
    instance.pane.then(
      (pane) => pane.close(),
      () => {},
    )
  }

  destroyAll(): void {
    for (const instance of this.all()) this.destroy(instance)
  }

  async #openPane(getInstance: () => BrowserInstance): Promise<Pane> {
    return this.#shell.openPane({
      allowFile: this.#allowFile,
      onLink: this.#onLink,
      onDownload: (download) => {
        getInstance().downloads.set(download.id, download)
        const { state, name, isRefused } = download
        if (state === 'running' || isRefused) return
        const event = state === 'completed' ? 'saved' : 'notSaved'
        for (const listener of this.#listeners) listener[event]?.(getInstance(), name)
      },
      onSignIn: (origin) => this.#askForLogin(getInstance(), origin),
      mayDownload: ({ url }) => this.#mayDownloadMore(getInstance(), url),
      onPopup: (pane, size) => {
        const { boundSessionId, ownerSessionId, ownerType, isVisible } = getInstance().info
        const popup = this.create({ pane })
        popup.windowSize = { width: size.width, height: size.height + TOOLBAR_HEIGHT }
        // It belongs to whoever works in the page that has opened it.
        this.change(popup, { ownerSessionId: boundSessionId ?? ownerSessionId, ownerType })
        if (isVisible) this.show(popup)
      },
    })
  }

  #follow(instance: BrowserInstance, pane: Pane): void {
    pane.onClosed(() => this.#remove(instance))
    followForms(pane)
    followPage(pane, {
      onChange: (fields) => this.change(instance, fields),
      onNewPage: () => {
        instance.refs.forget()
        instance.hasCrashed = false
        instance.hasUserText = false
        instance.moreDownloads = undefined
      },
      onNewView: () => {
        instance.refs.isOutdated = true
      },
      onNewFrame: (frameId) => instance.refs.forget(frameId),
      onCrash: () => {
        instance.hasCrashed = true
      },
    })
    const silence = createSilencer(pane)
    pane.onProtocolEvent((method, params, frameId) => {
      instance.journal.onEvent(method, params)
      if (method === 'copied') {
        for (const listener of this.#listeners) listener.copied?.(instance)
      } else if (method === 'pointerChanged') {
        for (const listener of this.#listeners) listener.pointed?.(instance, params.pointer as string)
      }
      if (method === 'Page.fileChooserOpened') {
        const choice = params as unknown as FileChoice
        const { backendNodeId: nodeId } = choice
        if (instance.info.dadudControlActive && nodeId) noteFileChoice(instance, { nodeId, frameId })
        const choose = async (spec: FileDialogSpec) => {
          const window = await this.#findWindow(instance)
          return window ? (await this.#shell.openDialog(window, spec)).filePaths : []
        }
        chooseFiles(choice, choose, (chosen) =>
          pane.protocol('DOM.setFileInputFiles', chosen, frameId),
        ).catch((error: unknown) => windowLog.warn('[browser-pane] No file was chosen:', errorText(error)))
      }
      if (method !== 'Page.javascriptDialogOpening') return
      const isShown = instance.mayAsk(pane.acts)
      if (!isShown) silence()
      void answerDialog(pane, params as unknown as PageDialog, {
        journal: instance.journal,
        keepsText: () => this.takeUserText(instance) && instance.info.dadudControlActive,
        ask: async (...question) => {
          const answer = isShown ? await this.#ask(instance, ...question) : undefined
          // Who closed its window and then wants to keep the page gets it back.
          const { presentation, isVisible } = instance.info
          const hasLostWindow = isVisible && presentation === 'window' && !instance.ownWindow
          if (answer?.isYes === false && hasLostWindow) this.show(instance)
          return answer
        },
      })
    })
  }

  async #ask(
    instance: BrowserInstance,
    spec: ConfirmDialogSpec,
    asked?: AskedText[],
  ): Promise<UserAnswer | undefined> {
    const window = await this.#findWindow(instance)
    if (!window) return undefined
    if (!asked) {
      const { response } = await this.#shell.messageBox(window, spec)
      return { isYes: response === spec.buttons!.length - 1 }
    }
    const texts = await this.#shell.askForTexts(window, spec, asked)
    return { isYes: texts !== undefined, texts }
  }

  async #askForLogin(
    instance: BrowserInstance,
    origin: string,
  ): ReturnType<NonNullable<PaneHost['onSignIn']>> {
    const pane = await instance.pane
    if (!instance.mayAsk(pane.acts)) return undefined
    const message = i18n.t('browser.signIn', { site: nameSite(origin) })
    const answer = await this.#ask(instance, question(message, undefined, i18n.t('common.ok')), [
      { label: i18n.t('browser.userName') },
      { label: i18n.t('browser.password'), isSecret: true },
    ])
    if (!answer?.isYes) return undefined
    // Who has mistyped is asked again, however often.
    pane.noteAct()
    const [username = '', password = ''] = answer.texts ?? []
    return { username, password }
  }

  /** Asks once for all files of a page. */
  #mayDownloadMore(instance: BrowserInstance, url: string): Promise<boolean> {
    instance.moreDownloads ??= this.#ask(instance, {
      message: i18n.t('browser.sendsMoreFiles', { site: nameSite(url) }),
      buttons: [i18n.t('common.cancel'), i18n.t('common.save')],
      defaultId: 0,
      cancelId: 0,
    }).then((answer) => answer?.isYes ?? false)
    return instance.moreDownloads
  }

  /** Where the user looks at the page; none while an agent works in it or nobody looks. */
  async #findWindow(instance: BrowserInstance): Promise<Win | undefined> {
    const { info, dockWindow, ownWindow, closingWindow } = instance
    instance.closingWindow = undefined
    if (info.dadudControlActive) return undefined
    const shownIn = info.presentation === 'docked' ? dockWindow : await ownWindow
    const window = info.isVisible ? (shownIn ?? closingWindow) : closingWindow
    return window?.alive ? window : undefined
  }

  #openWindow(instance: BrowserInstance): void {
    const opening = this.#windows.openBrowserWindow({ instanceId: instance.info.id, ...instance.windowSize })
    instance.ownWindow = opening
    opening.then(
      (window) => {
        window.on('closeKey', () => void this.close(instance))
        window.on('closed', () => {
          // Hidden panes have given up their window before.
          if (instance.ownWindow !== opening) return
          instance.ownWindow = undefined
          void this.close(instance, this.#windows.getLastActiveWindow() ?? undefined)
        })
      },
      (error) => {
        windowLog.error('[browser-pane] No window opened:', errorText(error))
        instance.ownWindow = undefined
        this.change(instance, { isVisible: false })
      },
    )
  }

  #closeWindow(instance: BrowserInstance): void {
    const window = instance.ownWindow
    instance.ownWindow = undefined
    window?.then(
      (open) => open.destroy(),
      () => {},
    )
  }

  #remove(instance: BrowserInstance): void {
    const { id } = instance.info
    if (this.#instances.get(id) !== instance) return
    this.#instances.delete(id)
    this.#closeWindow(instance)
    for (const listener of this.#listeners) listener.removed(id)
  }
}
