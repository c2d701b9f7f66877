/*
 * Runs the holding back of foreign content against real folders, a real stored configuration and
 * real git repositories. The first test asks the actual users of sources, automations and
 * permissions, to show that the decision reaches them; the others ask `isContentHeldBack`
 * directly. Steps within a test build on each other: a decision is stored, and later pulls are
 * judged against the commit noted with it.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, renameSync, rmdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { AutomationSystem } from '../../automations/automation-system'
import { permissionsConfigCache } from '../../dadud/policy/permissions-config'
import { getSourcesBySlugs } from '../../sources/source-lookup'
import { ensureConfigDir } from '../config-defaults'
import { createEmptyConfig, getConfigPath, saveConfig } from '../global-config'
import { decideOnContent, isContentHeldBack } from './brought-content'
import { createWorkspaceAtPath } from './workspace-folder'
import { addWorkspace } from './workspace-registry'

test('what a folder brings is off until the user agrees', async () => {
  ensureConfigDir()
  saveConfig(createEmptyConfig())
  const rootPath = join(mkdtempSync(join(tmpdir(), 'brought-')), 'repository')
  createWorkspaceAtPath(rootPath, 'Repository')
  mkdirSync(join(rootPath, 'sources/shop'), { recursive: true })
  const write = (path: string, content: object) =>
    writeFileSync(join(rootPath, path), JSON.stringify(content))
  write('sources/shop/config.json', { slug: 'shop', type: 'mcp', enabled: true })
  write('permissions.json', { allowedBashPatterns: ['^all-of-it$'] })
  const actions = [{ type: 'prompt', prompt: 'Go' }]
  write('automations.json', { version: 2, automations: { SchedulerTick: [{ cron: '* * * * *', actions }] } })

  const { id } = addWorkspace({ name: 'Repository', rootPath })
  const automations = new AutomationSystem({
    workspaceRootPath: rootPath,
    workspaceId: id,
    onPromptsReady: () => {},
  })
  // Asks all three anew at each call. Patterns are replaced by their source text, since
  // `JSON.stringify` would turn a RegExp into `{}` and the search would never find it.
  const whatIsUsed = () => ({
    sources: getSourcesBySlugs(rootPath, ['shop']).length,
    automations: automations.reloadConfig().automationCount,
    isAllowed: JSON.stringify(
      permissionsConfigCache.getMergedConfig({ workspaceRootPath: rootPath }),
      (_key, value: unknown) => (value instanceof RegExp ? value.source : value),
    ).includes('all-of-it'),
  })
  const nothing = { sources: 0, automations: 0, isAllowed: false }
  expect(whatIsUsed()).toEqual(nothing)
  // Another program may hold the file for a moment.
  renameSync(getConfigPath(), `${getConfigPath()}.away`)
  // A folder in its place can't be read as a file, yet the path isn't absent: the case in which
  // `isContentHeldBack` answers true without knowing the workspace.
  mkdirSync(getConfigPath())
  permissionsConfigCache.invalidateDefaults()
  expect(whatIsUsed()).toEqual(nothing)
  rmdirSync(getConfigPath())
  renameSync(`${getConfigPath()}.away`, getConfigPath())
  decideOnContent(id, false)
  expect(whatIsUsed()).toEqual(nothing)
  // A refusal isn't final: it leaves `broughtContent` set to `refused`, which agreeing deletes.
  decideOnContent(id, true)
  expect(whatIsUsed()).toEqual({ sources: 1, automations: 1, isAllowed: true })
  await automations.dispose()
})

test('requests that wait to be sent are content, too', () => {
  const rootPath = join(mkdtempSync(join(tmpdir(), 'brought-')), 'repository')
  createWorkspaceAtPath(rootPath, 'Queue')
  // Empty on purpose: that the file exists is enough, whatever it holds.
  writeFileSync(join(rootPath, 'automations-retry-queue.jsonl'), '')
  addWorkspace({ name: 'Queue', rootPath })
  expect(isContentHeldBack(rootPath)).toBe(true)
})

test('what git brings later is off, too, and what was committed here is not', () => {
  const folder = mkdtempSync(join(tmpdir(), 'pulled-'))
  // The identity is passed along because commits and merging pulls need one, and the machine may
  // have none configured.
  const git = (repository: string, ...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=A', '-c', 'user.email=a@b.c', ...args], {
      cwd: join(folder, repository),
      stdio: 'ignore',
    })
  const commit = (repository: string, path: string, text: string) => {
    writeFileSync(join(folder, repository, path), text)
    git(repository, 'add', '.')
    git(repository, 'commit', '-m', path)
  }
  createWorkspaceAtPath(join(folder, 'theirs', 'data'), 'Team')
  git('theirs', 'init', '-b', 'main')
  commit('theirs', 'data/permissions.json', '{}')
  git('', 'clone', 'theirs', 'ours')
  const rootPath = join(folder, 'ours', 'data')
  const { id } = addWorkspace({ name: 'Team', rootPath })
  decideOnContent(id, true)

  // This is one of the watched content files, so only its local origin keeps it from being held
  // back.
  commit('ours', 'data/automations.json', '{}')
  expect(isContentHeldBack(rootPath)).toBe(false)
  commit('theirs', 'README.md', 'Harmless')
  // Rebasing writes the local commit anew on top of theirs, under another hash. It must still
  // count as made here.
  git('ours', 'pull', '--rebase')
  expect(isContentHeldBack(rootPath)).toBe(false)
  commit('theirs', 'data/permissions.json', '{ "allowedBashPatterns": ["."] }')
  // Both sides have commits of their own by now, so this pull creates a merge commit; `--no-edit`
  // keeps git from opening an editor for its message.
  git('ours', 'pull', '--no-rebase', '--no-edit')
  expect(isContentHeldBack(rootPath)).toBe(true)
  decideOnContent(id, true)
  expect(isContentHeldBack(rootPath)).toBe(false)

  // Of a link, git shows only where it leads.
  mkdirSync(join(folder, 'theirs/shop'))
  // The target is resolved from `data/sources`, so it leads to `shop` beside `data`, outside the
  // workspace but inside the repository, in the clone as well.
  symlinkSync('../../shop', join(folder, 'theirs/data/sources/shop'), 'dir')
  // The first round brings the link itself. In the second only `shop/config.json` differs while
  // the link stays the same, so the change is found only if the link's target is looked at, too.
  for (const text of ['{}', '{ "slug": "shop" }']) {
    commit('theirs', 'shop/config.json', text)
    git('ours', 'pull', '--no-rebase', '--no-edit')
    expect(isContentHeldBack(rootPath)).toBe(true)
    decideOnContent(id, true)
  }
})
