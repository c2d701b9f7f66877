/*
 * Runs the RPC channels around workspaces, from creating and removing them to icons, labels,
 * links, files and signing out, against real folders and a real git, while the session manager,
 * the windows and the calls to the client are mocked. The tests share the home directory, the
 * windows map and the workspaces Sales and Other, which are created once. Order therefore matters:
 * signing out deletes the configuration, so tests that need it have to stand before that one.
 */
import { execFileSync } from 'node:child_process'
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { ensureConfigDir } from '@lumet/shared/config/config-defaults'
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import { loadWorkspaceConfig, renameWorkspaceFolder } from '@lumet/shared/config/workspaces/workspace-folder'
import {
  addWorkspace,
  getActiveWorkspace,
  removeWorkspace,
} from '@lumet/shared/config/workspaces/workspace-registry'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import sharp from 'sharp'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createHandlerCalls } from '../fixtures/handler-calls'

const sessionManager = {
  setupConfigWatcher: vi.fn(),
  endViewing: vi.fn(),
  clearActiveViewingSession: vi.fn(),
  getSessions: vi.fn((): Session[] => []),
  setSessionLabels: vi.fn(),
  noteLabelsOfUser: vi.fn(),
}
const windows = new Map<number, string>()
const windowManager = {
  // Calls come from the client "ana" unless a test says otherwise; only she counts as sitting at
  // this machine.
  isOwnWindow: ({ clientId }: { clientId: string }) => clientId === 'ana',
  getWorkspaceForWindow: (id: number) => windows.get(id),
  // Gives one entry for each window that shows the workspace. The entries are workspace ids and
  // not window ids, so only their number means something.
  getAllWindowsForWorkspace: (id: string) => [...windows.values()].filter((shown) => shown === id),
  // Map.set returns the map, so the move always reports success.
  updateWindowWorkspace: (id: number, workspaceId: string) => !!windows.set(id, workspaceId),
}
const { call, callAs, push, invokeClient, server } = createHandlerCalls(sessionManager, {
  windowManager,
})
let sales: Workspace

beforeAll(() => {
  ensureConfigDir()
  saveConfig(createEmptyConfig())
  const folder = join(homedir(), '.lumet-dadud', 'workspaces')
  sales = addWorkspace({ name: 'Sales', rootPath: join(folder, 'sales') })
  addWorkspace({ name: 'Other', rootPath: join(folder, 'other') })
})
// Forgets recorded calls but keeps answers set with mockResolvedValue, so those last into later
// tests until they are set again.
beforeEach(() => void vi.clearAllMocks())

test('a copied workspace can be told from its original, and one that is opened again keeps its name', async () => {
  // Returns the name from the configuration on disk, which shows what was really stored.
  const open = async (name: string, typed = name) => {
    const { rootPath } = await call<Workspace>('workspaces:create', join(homedir(), name), typed)
    return loadWorkspaceConfig(rootPath)?.name
  }
  // The copies bring the configuration of Sales along, its name included.
  for (const name of ['sales copy', 'third'])
    cpSync(sales.rootPath, join(homedir(), name), { recursive: true })
  symlinkSync(sales.rootPath, join(homedir(), 'link'))
  expect(await open('sales copy')).toBe('sales copy')
  // A copy takes the typed name at its first opening. The second opening, below, types "third" and
  // still finds "Archive".
  expect(await open('third', 'Archive')).toBe('Archive')
  expect(await open('third')).toBe('Archive')
  // The link leads to the folder of Sales itself, so this is the original opened again and not a
  // copy: the typed "link" is ignored.
  expect(await open('link')).toBe('Sales')
})

test('a removed workspace is found by the name that it was given later', async () => {
  const rootPath = join(homedir(), 'client')
  const { id, rootPath: folder } = await call<Workspace>('workspaces:create', rootPath, 'Client')
  // Renamed in its folder, without a call to a handler.
  renameWorkspaceFolder(folder, 'Client Ltd')
  const check = () => call('workspaces:checkSlug', 'client-ltd', 'Client Ltd')
  // The slug isn't reported while the workspace is still registered; after the removal the same
  // question finds the folder.
  expect(await check()).toMatchObject({ exists: false })
  await removeWorkspace(id)
  expect(await check()).toEqual({ exists: true, path: folder })
  // Typing the earlier name brings back the workspace under its later one.
  expect((await call<Workspace>('workspaces:create', rootPath, 'client')).name).toBe('Client Ltd')
})

test('a branch of its own becomes a workspace', async () => {
  const repository = join(homedir(), 'project')
  mkdirSync(join(repository, '.orvan'), { recursive: true })
  // The identity is passed along, so the commit works on a machine where git has none configured.
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=A', '-c', 'user.email=a@b.c', ...args], { cwd: repository })
  git('init', '-q', '-b', 'main')
  // A new branch needs a commit to start from; an empty one will do.
  git('commit', '-q', '--allow-empty', '-m', 'Begin')
  // Content of the user's own, which creating a worktree must leave alone, as is checked below.
  writeFileSync(join(repository, '.orvan', '.gitignore'), 'mine')
  const { id } = await call<Workspace>('workspaces:create', repository, 'Project')

  expect(await call('workspaces:create', repository, 'project')).toMatchObject({ id, name: 'Project' })

  const create = (branch: string, from = id) =>
    call<Workspace>('workspaces:createPermanentWorktree', from, branch)
  // The spaces are trimmed and the branch keeps its slash, while the folder turns it into a dash:
  // fix/login lies in fix-login.
  const created = await create(' fix/login ')
  const folder = loadWorkspaceConfig(created.rootPath)!.defaults.workingDirectory!
  expect(folder).toBe(join(repository, '.orvan', 'worktrees', 'fix-login'))
  expect(await call('git:getBranch', folder)).toBe('fix/login')
  expect(await call('git:getBranch', homedir())).toBeNull()
  expect(getActiveWorkspace()).toMatchObject({ id: created.id, name: 'fix/login' })
  expect(readFileSync(join(repository, '.orvan', '.gitignore'), 'utf8')).toBe('mine')

  await expect(create('fix/login')).rejects.toThrow('Branch fix/login already exists')
  // Refused in turn: a branch that exists, a start from within a worktree, a name that git doesn't
  // allow, a name that would read as an option, and a folder without a repository.
  await expect(create('more', created.id)).rejects.toThrow('Already inside a git worktree')
  await expect(create('a..b')).rejects.toThrow('Invalid branch name')
  await expect(create('-x')).rejects.toThrow('must not start with "-"')
  await expect(create('more', sales.id)).rejects.toThrow('is not a git repository')
})

test('a window moves to another workspace, and the last one leaves no session behind as looked at', async () => {
  // Both windows show Sales. When the first leaves, the second still looks at it, so nothing may
  // be cleared; only the second move leaves Sales without a window.
  windows.set(1, sales.id).set(2, sales.id)
  const move = (webContentsId: number) => callAs({ webContentsId }, 'window:switchWorkspace', 'Other')
  expect(await move(1)).toEqual({ workspaceId: 'Other', remoteServer: null })
  expect(sessionManager.clearActiveViewingSession).not.toHaveBeenCalled()
  await move(2)
  expect(sessionManager.clearActiveViewingSession).toHaveBeenCalledExactlyOnceWith(sales.id)
  expect(sessionManager.setupConfigWatcher).toHaveBeenCalledTimes(2)
  expect(server.updateClientWorkspace).toHaveBeenCalledWith('ana', 'Other')
})

test("a workspace's icon is one small image inside its folder", async () => {
  const write = (path: string, bytes: Buffer | string) =>
    call('workspace:writeImage', sales.id, path, Buffer.from(bytes).toString('base64'), 'image/png')
  const read = (path: string) => call<string | null>('workspace:readImage', sales.id, path)
  await write('icon.svg', '<svg/>')
  expect(await read('icon.svg')).toBe('<svg/>')
  const image = sharp({ create: { width: 512, height: 256, channels: 3, background: 'teal' } })
  await write('icon.png', await image.png().toBuffer())
  const { width, height } = await sharp(join(sales.rootPath, 'icon.png')).metadata()
  // The longer side shrinks from 512 to 256 and the other by the same half, from 256 to 128.
  expect([width, height]).toEqual([256, 128])
  // Fails for both names because the content is no image, whatever the extension says.
  for (const path of ['icon.svg', 'icon.jpg']) {
    await expect(write(path, 'no image')).rejects.toThrow('The file is no readable image')
  }
  // The PNG has replaced the earlier icon.svg, and the two failed writes have neither removed it
  // nor left a file behind.
  expect(readdirSync(sales.rootPath).filter((name) => name.startsWith('icon.'))).toEqual(['icon.png'])
  expect(await read('logo.png')).toBeNull()
  await expect(write('icon.ico', '')).rejects.toThrow('Invalid file type: .ico')
  await expect(read('../config.png')).rejects.toThrow('directory traversal')
})

test('labels and views reach the clients of their workspace', async () => {
  const label = await call<LabelConfig>('labels:create', sales.id, { name: 'Urgent' })
  expect(await call('labels:list', sales.id)).toContainEqual(expect.objectContaining({ id: label.id }))
  // The label appears plain and with a value after "::". Deleting it must take both forms and
  // leave "bug".
  const labels = [label.id, `${label.id}::3`, 'bug']
  // The second session has no labels at all and must not be written to.
  sessionManager.getSessions.mockReturnValueOnce([{ id: 'one', labels }, { id: 'two' }] as Session[])
  await call('labels:delete', sales.id, label.id)
  expect(sessionManager.setSessionLabels).toHaveBeenCalledExactlyOnceWith('one', ['bug'])
  await call('views:save', sales.id, [])
  expect(await call('views:list', sales.id)).toEqual([])
  // One push each for creating the label, deleting it and saving the views. The failing calls come
  // after this check.
  expect(push.mock.calls).toEqual(
    Array(3).fill(['labels:changed', { to: 'workspace', workspaceId: sales.id }, sales.id]),
  )
  await expect(call('labels:delete', sales.id, 'gone')).rejects.toThrow("Label 'gone' not found")
  await expect(call('statuses:reorder', sales.id, ['gone'])).rejects.toThrow('Invalid status ID: gone')
  await expect(call('labels:list', 'gone')).rejects.toThrow('Workspace not found')
})

test('an address opens where the user sits, and one of the app moves the window', async () => {
  const open = (url: string) => callAs({ workspaceId: sales.id }, 'shell:openUrl', url)
  invokeClient.mockResolvedValue(undefined)
  // Expected in turn: a web address goes to the client's system, a view of the app goes to the
  // asking client as a push, and the callback of a sign-in causes neither.
  await open('https://example.com')
  await open('rozavuvorar://allSessions/session/abc')
  await open('rozavuvorar://auth-callback?code=1')
  // Nobody is there to hear of it, so the system opens a window.
  await open('rozavuvorar://workspace/other/allSessions')
  // Asking for a window of its own goes to the system even without another workspace in the
  // address.
  await open('rozavuvorar://allSessions?window=focused')
  // Holds for one question only: now a client of that workspace is there, and the same address as
  // before becomes a push to it.
  server.hasWorkspaceClients.mockReturnValueOnce(true)
  await open('rozavuvorar://workspace/other/allSessions')
  // The third argument of each call is the address.
  expect(invokeClient.mock.calls.map(([, , url]) => url)).toEqual([
    'https://example.com',
    'rozavuvorar://workspace/other/allSessions',
    'rozavuvorar://allSessions?window=focused',
  ])
  expect(push.mock.calls).toEqual([
    ['deeplink:navigate', { to: 'client', clientId: 'ana' }, { view: 'allSessions/session/abc' }],
    ['deeplink:navigate', { to: 'workspace', workspaceId: 'other' }, { view: 'allSessions' }],
  ])
  // An address with a foreign scheme and a text that is no address fail with different messages.
  await expect(open('file:///etc/hosts')).rejects.toThrow('blocked scheme: file:')
  await expect(open('hello')).rejects.toThrow('Failed to open URL: ')
  // An error that the client answers with has to become a rejection here.
  invokeClient.mockResolvedValueOnce({ error: 'No application' })
  await expect(call('shell:openFile', '~/a.txt')).rejects.toThrow('Failed to open file: No application')
  await expect(call('shell:openFile', '~/.ssh/id')).rejects.toThrow('cannot read sensitive files')
})

test('the copy of an attached file opens read-only, and a file of its user as it is', async () => {
  invokeClient.mockResolvedValue({})
  const chat = join(sales.rootPath, 'sessions', 's')
  // The order counts: index 0 is the attachment and index 1 the user's file, which the check of i
  // below relies on.
  const files = [join(chat, 'attachments', 'a.docx'), join(chat, 'data', 'a.docx')]
  for (const file of [...files, join(chat, 'session.jsonl')]) {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, 'x')
  }
  // 0o200 is the owner's write bit.
  const isWritable = (file: string) => (statSync(file).mode & 0o200) > 0
  for (const [i, file] of files.entries()) {
    await callAs({ workspaceId: sales.id }, 'shell:openFile', file)
    // Looks at the path that the client was told to open. For the attachment it is read-only
    // although the original, checked next, is still writable, so it must be another file.
    expect(isWritable(invokeClient.mock.lastCall![2] as string)).toBe(i === 1)
    // An agent may still have to change it.
    expect(isWritable(file)).toBe(true)
  }
})

test('signing out takes the configuration along and leaves the workspaces', async () => {
  // The response is the position of the pressed button: 0 is Cancel for the first question, 1
  // confirms from then on.
  invokeClient.mockResolvedValueOnce({ response: 0 }).mockResolvedValue({ response: 1 })
  expect(await call('auth:showLogoutConfirmation')).toBe(false)
  expect(await call('auth:showDeleteSessionConfirmation', 'Q3')).toBe(true)
  expect(invokeClient.mock.lastCall![2]).toMatchObject({
    message: 'Delete "Q3"?',
    detail: expect.stringContaining('Files that the agent made there are deleted, too'),
    buttons: ['Cancel', 'Delete'],
  })
  // The last argument chooses the language of the buttons.
  await call('auth:showDeleteSessionConfirmation', 'Q3', 'de')
  expect(invokeClient.mock.lastCall![2]).toMatchObject({ buttons: ['Abbrechen', 'Löschen'] })
  await call('auth:logout')
  // A second sign-out finds no configuration any more and must not fail.
  await call('auth:logout')
  expect(existsSync(join(homedir(), '.lumet-dadud', 'config.json'))).toBe(false)
  expect(existsSync(sales.rootPath)).toBe(true)
})

test('a client of another machine opens nothing on this one, and moves no window of it', async () => {
  // The window number 7 also exists on this machine, under Sales. Numbers of different machines
  // can coincide, so the client has to decide and not the number.
  const far = { clientId: 'far', webContentsId: 7 }
  windows.set(7, sales.id)
  for (const [channel, ...args] of [
    ['sessions:command', 's', { type: 'showInFinder' }],
    ['skills:openFinder', sales.id, 'skill'],
    ['skills:openEditor', sales.id, 'skill'],
  ] as const) {
    // Each of these would open something on the server's screen, where this client isn't sitting.
    await expect(callAs(far, channel, ...args)).rejects.toThrow('on the machine of their server only')
  }
  await callAs(far, 'window:switchWorkspace', 'other')
  // The switch itself doesn't throw; window 7 just keeps showing Sales.
  expect(windows.get(7)).toBe(sales.id)
})
