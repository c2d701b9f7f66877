/*
 * Calls the settings handlers by channel name and checks both their answers and the files they
 * leave in the home folder, with a real engine program built for the run. Requests to clients and
 * pushes end in mocks, so a test can see who would have been told what. The tests share one
 * configuration, one list of taken modes and the mocks' records, so their order counts: the last
 * one relies on no storage problem having been collected before it.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { ensureConfigDir } from '@lumet/shared/config/config-defaults'
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import { addWorkspace } from '@lumet/shared/config/workspaces/workspace-registry'
import type { WorkspaceSettings } from '@lumet/shared/protocol/app-requests'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { buildEngineProgram } from '../../../../../tests/engine-program'
import { createHandlerCalls } from '../fixtures/handler-calls'

/**
 * Gathers the modes from all tests of the file, so a new test that makes the handlers take one
 * changes what the permission test finds here.
 */
const taken: unknown[] = []
const { call, callAs, push, invokeClient } = createHandlerCalls({
  readGlobalPermissionMode: (ask) => ask(),
  reloadSourcesForWorkspace: async () => {},
  async takeStoredPermissionMode(ask) {
    const mode = await ask()
    taken.push(mode)
    return mode
  },
})
let engine: Awaited<ReturnType<typeof buildEngineProgram>>

// The folder has to be there before the configuration is written into it, and the variable must
// name the built program before a test makes the handlers start the engine.
beforeAll(async () => {
  ensureConfigDir()
  saveConfig(createEmptyConfig())
  engine = await buildEngineProgram()
  vi.stubEnv('ORVAN_CODE_CLI', engine.cliPath)
})
afterAll(() => engine.remove())

test('what is typed and not sent is kept, until it is empty', async () => {
  await call('drafts:set', 'one', { text: 'half a thought' })
  await call('drafts:set', 'two', { text: 'x' })
  expect(await call('drafts:getAll')).toEqual({ one: { text: 'half a thought' }, two: { text: 'x' } })
  // Storing empty text is how a draft is removed: the next read gives null and not a draft without
  // words.
  await call('drafts:set', 'two', { text: '' })
  expect(await call('drafts:get', 'two')).toBeNull()
})

// The first row calls input:getSendMessageKey, expects 'enter', sets 'cmd-enter' and reads that
// back. The two values of a row must differ, or the last check would pass even if nothing were
// stored.
test.each([
  ['input', 'SendMessageKey', 'enter', 'cmd-enter'],
  ['input', 'SpellCheck', false, true],
  ['caching', 'Enable1MContext', true, false],
  ['tools', 'BrowserToolEnabled', true, false],
  ['appearance', 'PetSize', 96, 120],
])('%s:%s is stored', async (group, name, standard, value) => {
  expect(await call(`${group}:get${name}`)).toBe(standard)
  await call(`${group}:set${name}`, value)
  expect(await call(`${group}:get${name}`)).toBe(value)
})

test('a value that nothing could work with is refused', async () => {
  await call('input:setVoiceModel', 'Orvan3-ASR-flash-2025-06-01')
  await expect(call('input:setVoiceModel', 'whisperer')).rejects.toThrow('Unsupported voice model: whisperer')
  // The refused name left the one stored before it in place, and the same goes for the thinking
  // level below.
  expect(await call('input:getVoiceModel')).toBe('Orvan3-ASR-flash-2025-06-01')
  expect(await call('settings:setDefaultThinkingLevel', 'max')).toEqual({ success: true })
  await expect(call('settings:setDefaultThinkingLevel', 'think')).rejects.toThrow("'off', 'low', 'medium'")
  expect(await call('settings:getDefaultThinkingLevel')).toBe('max')
})

test('the preferences are kept as the user wrote them', async () => {
  const path = join(homedir(), '.lumet-dadud', 'preferences.json')
  // Reading creates no file: a missing one is shown as an empty object, and exists tells the
  // difference.
  expect(await call('preferences:read')).toEqual({ content: '{}', exists: false, path })
  expect(await call('preferences:write', '{ "name":  "Ana" }')).toEqual({ success: true })
  // Text that isn't JSON is answered with a failure and doesn't throw. The next line shows that
  // the file wasn't touched, down to its double space.
  expect(await call('preferences:write', 'Ana')).toMatchObject({ success: false })
  expect(readFileSync(path, 'utf8')).toBe('{ "name":  "Ana" }')
  expect(await call('preferences:edit', { notes: 'Short answers' })).toEqual({ success: true })
  expect(JSON.parse(readFileSync(path, 'utf8'))).toMatchObject({ name: 'Ana', notes: 'Short answers' })
  // The text breaks off inside the name. The edit still ends with 'Ana' and not 'A', so it goes on
  // from the last good state and not from the broken text. The empty notes remove their key, which
  // toEqual would otherwise report.
  writeFileSync(path, '{ "name": "A')
  expect(await call('preferences:edit', { notes: '' })).toEqual({ success: true })
  expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual({
    name: 'Ana',
    updatedAt: expect.any(Number) as number,
  })
  // The broken text is put aside before the file is written anew, so what the user typed by hand
  // can still be recovered.
  expect(readFileSync(`${path}.damaged`, 'utf8')).toBe('{ "name": "A')
})

test('every window hears of the pet, and the pets folder opens where the user sits', async () => {
  await call('appearance:setPetEnabled', true)
  expect(push).toHaveBeenCalledWith('appearance:petEnabledChanged', { to: 'all' }, true)
  // An answer without an error counts as opened. The folder opens on the machine of the client
  // that asked, here 'ana', and not where the server runs.
  invokeClient.mockResolvedValueOnce({})
  const folder = await call<string>('appearance:openPetsFolder')
  expect(invokeClient).toHaveBeenCalledWith('ana', 'client:openPath', folder)
})

test('a workspace keeps settings of its own', async () => {
  const rootPath = join(homedir(), 'work')
  const { id } = addWorkspace({ name: 'Work', rootPath })
  const read = () => call<WorkspaceSettings>('workspaceSettings:get', id)
  const update = (key: string, value: unknown) => call('workspaceSettings:update', id, key, value)

  expect(await read()).toMatchObject({ name: 'Work', pinned: false, localMcpEnabled: true })
  // Values are tidied on the way in: ' Data ' loses its spaces, 1 becomes true, and the folder's
  // path is trimmed before it is looked up.
  await update('name', ' Data ')
  await update('pinned', 1)
  await update('localMcpEnabled', false)
  await update('workingDirectory', ` ${homedir()} `)
  await update('thinkingLevel', 'high')
  const changed = { name: 'Data', pinned: true, localMcpEnabled: false, thinkingLevel: 'high' }
  expect(await read()).toMatchObject({ ...changed, workingDirectory: homedir() })
  // Null clears the folder, and the setting is then absent and not null. The earlier folders are
  // remembered in short form: the workspace's root as '~/work' and the home folder as '~'.
  await update('workingDirectory', null)
  const cleared = await read()
  expect(cleared.workingDirectory).toBeUndefined()
  // What is forbidden in those before is so in the workspace still.
  expect(cleared).toMatchObject({ formerWorkingDirectories: ['~/work', '~'] })

  await expect(update('workingDirectory', '/not/there')).rejects.toThrow('Directory not found: /not/there')
  await expect(update('defaultLlmConnection', 'no')).rejects.toThrow('LLM connection "no" not found')
  // An unknown key is refused with the list of those allowed, of which only the beginning is
  // checked here.
  await expect(update('colorTheme', 'x')).rejects.toThrow(
    'Valid keys: name, pinned, model, enabledSourceSlugs',
  )
  // Reading the settings of an unknown workspace gives null and doesn't throw.
  expect(await call('workspaceSettings:get', 'gone')).toBeNull()
})

test('the workspace of the chats stays what it is, but for how its sessions begin', async () => {
  const { id } = addWorkspace({
    name: 'Chats',
    rootPath: join(homedir(), 'chats'),
    kind: 'conversation',
  })
  // The kind 'conversation' makes the difference: a name is refused here, while the permission
  // mode, which new sessions start with, can be changed.
  await expect(call('workspaceSettings:update', id, 'name', 'Mine')).rejects.toThrow('managed by Orvan')
  await call('workspaceSettings:update', id, 'permissionMode', 'safe')
  expect(await call('workspaceSettings:get', id)).toMatchObject({ name: 'Chats', permissionMode: 'safe' })
})

test("the app's permission mode is the engine's, and a project can't loosen it", async () => {
  // The mode is understood whatever its case and outer spaces, and under another name: ' PLAN MODE
  // ' is read back as 'safe'.
  expect(await call('settings:setGlobalPermissionMode', ' PLAN MODE ')).toEqual({ success: true })
  expect(await call('settings:getGlobalPermissionMode')).toBe('safe')
  await expect(call('settings:setGlobalPermissionMode', 'ultra')).rejects.toThrow('Invalid permission mode')

  const rootPath = join(homedir(), 'project')
  const { id: workspaceId } = addWorkspace({ name: 'Project', rootPath })
  await callAs({ workspaceId }, 'settings:setOrvanCoreSetting', 'workspace', 'tools.approvalMode', 'yolo')
  // Two modes were taken up to here, both 'safe'. The 'yolo' written for the workspace is not
  // among them.
  expect(taken).toEqual(['safe', 'safe'])

  await call('settings:setOrvanPermissionRules', 'user', 'deny', ['WebFetch'])
  expect(push).toHaveBeenCalledWith('settings:orvanSettingsChanged', { to: 'all' })
})

test('memory settings and files are those of the workspace and its folder', async () => {
  const folder = join(homedir(), 'elsewhere')
  // Made first, because a working directory that doesn't exist is refused.
  mkdirSync(folder)
  const { id } = addWorkspace({ name: 'Memory', rootPath: join(homedir(), 'memory') })
  await call('workspaceSettings:update', id, 'workingDirectory', folder)
  const { projectMemoryFile } = await call<{ projectMemoryFile: string }>('memory:getPaths', id)
  // The project's memory follows the working directory: it lies in 'elsewhere' and not under the
  // workspace's root.
  expect(projectMemoryFile.startsWith(folder)).toBe(true)
  invokeClient.mockResolvedValueOnce({ error: 'No program for it' })
  await expect(call('memory:openPath', 'project', id)).rejects.toThrow('No program for it')
  // The file exists and is empty although the client couldn't open it, so it is created before the
  // client is asked.
  expect(readFileSync(projectMemoryFile, 'utf8')).toBe('')
  await expect(call('memory:openPath', 'team', id)).rejects.toThrow('Invalid memory path target: team')
  expect(await call('memory:setSettings', { enableAutoSkill: true }, id)).toMatchObject({
    enableAutoSkill: true,
  })
})

test('the first window hears of files that were damaged before, and all of later ones at once', async () => {
  const path = join(homedir(), '.lumet-dadud', 'preferences.json')
  // Writes broken JSON and then saves through the handler, which finds the damage and puts the old
  // text aside. The file is whole again afterwards, so this can be repeated.
  const damage = () => {
    writeFileSync(path, '{')
    return call('preferences:write', '{}')
  }
  const keptAs = expect.stringContaining(`${path}.damaged`) as string
  const problem = expect.objectContaining({ kind: 'damaged', path, keptAs }) as unknown
  await damage()
  // Until someone collects the problems they are only gathered, and no push goes out. Collecting
  // them is the turning point: the same damage two lines on is pushed to all at once.
  expect(push).not.toHaveBeenCalledWith('server:storageProblem', { to: 'all' }, problem)
  expect(await call('server:takeStorageProblems')).toContainEqual(problem)
  await damage()
  expect(push).toHaveBeenCalledWith('server:storageProblem', { to: 'all' }, problem)
})
