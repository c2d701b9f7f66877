/*
 * Runs the real bridge in a browser page against a real `WsRpcServer`, while `openAppPage` plays
 * the main process. The server's handlers and the faked answers share the variables below, so a
 * test sets `signIn` or `isLineCut` first, then acts in the page, then reads `oauthCalls` or
 * `app.asked`. The server and the page are made once and serve all the tests, which therefore run
 * in order and reset what they count.
 */
import { writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import {
  requestClientConfirmDialog,
  requestClientOpenExternal,
  requestClientOpenPath,
} from '@lumet/server-core/transport/client-requests'
import { WsRpcServer } from '@lumet/server-core/transport/rpc-server'
import { DEEP_LINK_SCHEME } from '@lumet/shared/utils/external-url'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppPage, type AppPage } from '../../../tests/browser/app-page'

const server = new WsRpcServer()
let app: AppPage
let clientId = ''
/** What the browser comes back with from a sign-in. */
let signIn: Record<string, string> = {}
const oauthCalls: unknown[] = []
/** The next answer to a sign-in doesn't reach the page. */
let isLineCut = false

beforeAll(async () => {
  server.handle('file:readBinary', (ctx) => {
    // The server can only ask a client whose id it knows, and a handler's context is where this
    // file learns it.
    clientId = ctx.clientId
    return new Uint8Array([1, 2, 3])
  })
  server.handle('oauth:start', (_ctx, request) => {
    oauthCalls.push(request)
    return { authUrl: 'https://sign.in/', state: 's', flowId: 'f' }
  })
  server.handle('oauth:complete', async (_ctx, request) => {
    oauthCalls.push(request)
    // Reconnecting before the return drops the line on which the answer would have travelled. The
    // request has already been noted by then.
    if (isLineCut) await app.page.evaluate(() => window.desktopApi.reconnectTransport())
    isLineCut = false
    return { success: true, email: 'ana@example.com' }
  })
  server.handle('oauth:cancel', (_ctx, request) => void oauthCalls.push(request))
  await server.listen()
  app = await openAppPage({
    server: { url: `ws://127.0.0.1:${server.port}`, token: '' },
    workspaceId: 'ws-1',
    answers: {
      'oauth:openCallback': () => ({ id: 'c', url: 'http://localhost:6477' }),
      'oauth:awaitCallback': () => signIn,
      'oauth:closeCallback': () => {},
    },
  })
  // Without this first call `clientId` would still be empty when the tests make requests of the
  // page.
  await app.page.evaluate(async () => window.desktopApi.readFileBinary('x'))
})
afterAll(() => server.close())

test('a page finds a desktopApi that it can use, but not change', async () => {
  const found = await app.page.evaluate(async () => {
    const { desktopApi } = window
    const property = Object.getOwnPropertyDescriptor(window, 'desktopApi')!
    // The property and the object are checked apart: a frozen object could still be replaced as a
    // whole if `window.desktopApi` were writable.
    return {
      isFixed: !property.configurable && !property.writable && Object.isFrozen(desktopApi),
      isNestedFixed: Object.isFrozen(desktopApi.browserPane),
      bytes: [...(await desktopApi.readFileBinary('x'))],
      has: ['file:readBinary', 'file:read'].map(desktopApi.isChannelAvailable),
      state: (await desktopApi.getTransportConnectionState()).status,
    }
  })
  expect(found).toEqual({
    isFixed: true,
    isNestedFixed: true,
    bytes: [1, 2, 3],
    has: [true, false],
    state: 'connected',
  })
  expect(app.pageErrors).toEqual([])
})

test('a server elsewhere can ask the user, and open web pages, but nothing on this machine', async () => {
  const question = { message: 'Sure?', buttons: ['Yes', 'No'], defaultId: 1 }
  expect(await requestClientConfirmDialog(server, clientId, question)).toEqual({ response: 1 })
  expect(app.asked.at(-1)).toEqual({ name: 'dialog:confirm', args: [question] })
  expect(await requestClientOpenExternal(server, clientId, 'https://a.example/')).toEqual({ opened: true })
  // Neither is a web page or a letter, so `openPage` throws before the main process hears of it.
  // That is why `outsideLinks` below still holds the first address only.
  for (const url of ['file:///etc/passwd', 'vscode://file/etc/passwd'])
    expect(await requestClientOpenExternal(server, clientId, url)).toMatchObject({ opened: false })
  expect(await requestClientOpenPath(server, clientId, '/etc/passwd')).toEqual({
    error: 'This lies on the machine of the server',
  })
  expect(app.outsideLinks).toEqual(['https://a.example/'])
  // The user's own click opens a window, or goes to that of another workspace, and not to a colleague's.
  for (const link of ['allSessions?window=full', 'workspace/other/allSessions']) {
    const url = `${DEEP_LINK_SCHEME}://${link}`
    await app.page.evaluate((url) => window.desktopApi.openUrl(url), url)
    expect(app.outsideLinks.at(-1)).toBe(url)
  }
})

test('a picked file has its path', async () => {
  const path = join(homedir(), 'picked.csv')
  writeFileSync(path, 'a,b')
  await app.page.evaluate(() => {
    const input = Object.assign(document.createElement('input'), { type: 'file', id: 'pick' })
    // The path is asked for inside the page, where the `File` lives, and the title carries it out
    // to the test.
    input.onchange = () => (document.title = window.desktopApi.getFilePath(input.files![0]!) ?? 'none')
    document.body.append(input)
  })
  await app.page.locator('#pick').setInputFiles(path)
  await expect.poll(() => app.page.title()).toBe(path)
  // A `File` made by a script stands for nothing on the disk, so it has no path.
  expect(await app.page.evaluate(() => window.desktopApi.getFilePath(new File([], 'x')))).toBeNull()
})

// The server's flow has the state `s`, so only the first answer, with a code and the same state,
// may end in success.
test.each([
  [
    { code: 'k', state: 's' },
    { success: true, email: 'ana@example.com' },
  ],
  [
    { code: 'k', state: 'other' },
    { success: false, error: 'The sign-in answer belongs to another request' },
  ],
  [
    { error: 'access_denied', error_description: 'You said no' },
    { success: false, error: 'You said no' },
  ],
  [{}, { success: false, error: 'No authorization code received' }],
])('a sign-in that comes back with %j', async (query, result) => {
  signIn = query
  // Emptied in place, since the server's handlers hold this same array.
  oauthCalls.length = 0
  const signedIn = await app.page.evaluate(() => window.desktopApi.performOAuth({ sourceSlug: 'mail' }))
  expect(signedIn).toEqual(result)
  const flow = { flowId: 'f', state: 's' }
  // The first entry is the start, the second the end of the flow: `oauth:complete` with the code
  // on success, otherwise `oauth:cancel` without one. Either way the callback with id `c` is
  // closed last.
  expect(oauthCalls).toEqual([
    { sourceSlug: 'mail', callbackUrl: 'http://localhost:6477/callback' },
    result.success ? { ...flow, code: 'k' } : flow,
  ])
  expect(app.asked.at(-1)).toEqual({ name: 'oauth:closeCallback', args: ['c'] })
})

test('a sign-in outlives a line that is cut while it ends', async () => {
  signIn = { code: 'k', state: 's' }
  oauthCalls.length = 0
  isLineCut = true
  const signedIn = await app.page.evaluate(() => window.desktopApi.performOAuth({ sourceSlug: 'mail' }))
  expect(signedIn).toMatchObject({ success: true })
  // The start is skipped; the two equal entries are the completion whose answer was lost and its
  // repetition with the same code.
  expect(oauthCalls.slice(1)).toEqual(Array(2).fill({ flowId: 'f', state: 's', code: 'k' }))
})
