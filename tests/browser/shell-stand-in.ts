/*
 * Lets a page run with the desktop bridge in a plain browser, by answering what the bridge asks
 * for. Messages of the page arrive through an exposed function, are handled in `hear`, and their
 * results go back through a receiver object in the page. Blocking requests come over HTTP instead
 * and find their page by the key in a header. Both ways use the same table of answers, and notices
 * to the page take the receiver too.
 */
import type { Page } from 'playwright-core'
import type {
  BlockingRequests,
  MainNotices,
  MainRequests,
  WindowNotices,
  WindowSetup,
} from '../../apps/desktop/bridge/main-requests'
import {
  ASK_PATH,
  KEY_HEADER,
  SEND_BINDING,
  type CallResult,
  type PageBoot,
  type PageMessage,
  type PageReceiver,
} from '../../apps/desktop/shell/page/page-protocol'
import { createPageRequests } from '../../apps/desktop/shell/page-requests'
import type { PageServer } from '../../apps/desktop/shell/page-server'
import type { Win } from '../../apps/desktop/shell/shell-types'

type Requests = MainRequests & MainNotices & BlockingRequests

/** What the main process answers; the bridge's requests are typed after it. */
export type MainAnswers = {
  /**
   * Each answer is optional and may be a promise, even where the request's own type gives a plain
   * value.
   */
  [Name in keyof Requests]?: (
    ...args: Parameters<Requests[Name]>
  ) => ReturnType<Requests[Name]> | Promise<ReturnType<Requests[Name]>>
}

/** A request of the page, whether it was answered or not. */
export interface AskedOfMain {
  name: string
  args: unknown[]
}

export interface ShellStandIn {
  readonly asked: AskedOfMain[]
  /** Addresses that the page wanted to open outside its window. */
  readonly outsideLinks: string[]
  send<Name extends keyof WindowNotices>(name: Name, ...args: Parameters<WindowNotices[Name]>): Promise<void>
}

let lastWindowId = 0
/**
 * Shared by the pages of this module, by window key. Each new page sets the ASK_PATH route again,
 * and the lookup here lets that one route serve earlier pages as well.
 */
const askRoutes = new Map<string, Parameters<PageServer['route']>[1]>()

/** Plays the desktop shell and the main process for one page of a plain browser. Called before it navigates. */
export async function standInForShell(
  page: Page,
  pageServer: PageServer,
  options: { bridgeScript: string; setup: WindowSetup; answers: MainAnswers },
): Promise<ShellStandIn> {
  const id = ++lastWindowId
  const boot: PageBoot = {
    windowId: id,
    origin: pageServer.origin,
    key: `window-${id}`,
    receiver: '__shellReceiver',
  }
  // The function runs inside the page and can't see variables from here, so receiver, name and
  // arguments travel as its serialized argument.
  const tellPage = <Name extends keyof PageReceiver>(name: Name, ...args: Parameters<PageReceiver[Name]>) =>
    page.evaluate(
      ([receiver, name, args]) => {
        const target = (
          globalThis as unknown as Record<string, Record<string, (...args: unknown[]) => unknown>>
        )[receiver]!
        return target[name]!(...args)
      },
      [boot.receiver, name, args] as const,
    )

  const asked: AskedOfMain[] = []
  const outsideLinks: string[] = []
  // The test's own answers are spread last and so replace these defaults. An unanswered confirm
  // dialog picks its default button: `defaultId: 1` gives response 1, none gives 0.
  const answers: MainAnswers = {
    'window:getSetup': () => options.setup,
    'voice:getStreamUrl': () => null,
    'transport:status': () => {},
    'app:changeLanguage': () => {},
    'shell:openExternal': (url) => void outsideLinks.push(url),
    'dialog:confirm': ({ defaultId = 0 }) => ({ response: defaultId }),
    ...options.answers,
  }
  const requests = createPageRequests()
  for (const [name, answer] of Object.entries(answers)) {
    // Answers don't get the window, so it is dropped here. The same handler is registered for both
    // kinds of request, because the bridge may ask either way.
    const handler = (_window: Win, ...args: unknown[]) => (answer as (...args: unknown[]) => unknown)(...args)
    requests.handle(name, handler)
    requests.handleSync(name, handler)
  }
  const standInWindow = { id } as Win
  askRoutes.set(
    boot.key,
    requests.route(() => standInWindow),
  )
  pageServer.route(ASK_PATH, (request, response, rest) =>
    askRoutes.get(String(request.headers[KEY_HEADER]))!(request, response, rest),
  )

  // A 'call' and a 'tell' are both noted and run, but a 'call' alone gets its result sent back
  // under its id. Noting comes first, so a request whose answer fails still shows up in `asked`.
  const hear = async (message: PageMessage) => {
    if (message.kind === 'call' || message.kind === 'tell') {
      const { name, args } = message
      asked.push({ name, args })
      const result: CallResult = await requests.call(standInWindow, name, args)
      if (message.kind === 'call') await tellPage('answer', message.id, result)
    } else if (message.kind === 'link') outsideLinks.push(message.url)
    else if (message.kind === 'files') {
      const paths = await findPaths(page, boot.receiver, message.id, message.count)
      await tellPage('filePaths', message.id, paths)
    }
  }
  await page.exposeFunction(SEND_BINDING, (payload: string) => {
    // The page may close before its answer arrives.
    hear(JSON.parse(payload) as PageMessage).catch(() => {})
  })
  // Runs on each navigation before the page's own scripts. The wrapping function gives the bridge
  // `shellBoot` without making it a global, and the line break before the end keeps a closing line
  // comment in the bridge script from swallowing the brackets.
  await page.addInitScript({
    content: `(() => { const shellBoot = ${JSON.stringify(boot)};\n${options.bridgeScript}\n})()`,
  })
  return {
    asked,
    outsideLinks,
    send: async (name, ...args) => void (await tellPage('hear', name, args)),
  }
}

/**
 * Scripts in a page can't read where a file lies on disk, so this asks over the DevTools protocol.
 * Evaluating the expression yields a handle to the file object, and its id gets the path. The
 * result keeps the order of the indexes, with null for a file without a path.
 */
async function findPaths(
  page: Page,
  receiver: string,
  id: number,
  count: number,
): Promise<(string | null)[]> {
  const session = await page.context().newCDPSession(page)
  const paths: (string | null)[] = []
  for (let index = 0; index < count; index++) {
    const { result } = await session.send('Runtime.evaluate', {
      expression: `${receiver}.file(${id}, ${index})`,
    })
    const { path } = await session.send('DOM.getFileInfo', { objectId: result.objectId! })
    paths.push(path || null)
  }
  await session.detach()
  return paths
}
