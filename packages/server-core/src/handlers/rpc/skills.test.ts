/*
 * Runs the skill requests from end to end: a real server with an engine, and a client that talks
 * to it over the wire. The tests share one workspace, so each uses a slug of its own. Skills come
 * either from the market or from files written straight into the workspace's folder, and the
 * checks look at the answers, the events and the disk.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { getWorkspaceOrThrow } from '@lumet/shared/config/workspaces/workspace-registry'
import type { SkillFile } from '@lumet/shared/protocol/contracts/skills'
import type { SkillMarketplaceItem } from '@lumet/shared/skills/skill-market'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { existsSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test, vi } from 'vitest'
import { createWorkspace, startServerWithEngine } from '../../../../../tests/running-server'

let client: ReturnType<typeof createNodeRpcClient>
let workspaceId: string
let root: string

beforeAll(async () => {
  const { server, end } = await startServerWithEngine()
  workspaceId = await createWorkspace(server, 'Sales')
  root = getWorkspaceOrThrow(workspaceId).rootPath
  client = createNodeRpcClient(server.url, { token: server.token, workspaceId })
  await client.invoke('sessions:get', workspaceId)
  // Vitest runs a function returned from beforeAll after the last test. The client goes first, so
  // it isn't left connected to a server that has ended.
  return async () => {
    client.destroy()
    await end()
  }
})

/**
 * Puts the workspace first for every operation: call('delete', slug) sends skills:delete with the
 * workspace's id and then the slug.
 */
const call = <Result>(operation: string, ...args: unknown[]) =>
  client.invoke(`skills:${operation}`, workspaceId, ...args) as Promise<Result>
const findSkill = async (slug: string) =>
  (await call<LoadedSkill[]>('get')).find((skill) => skill.slug === slug)

function writeSkill(slug: string): string {
  const folder = join(root, 'skills', slug)
  // The hidden folder is there to be left out: it is why 'scripts' is expected to have no
  // children.
  mkdirSync(join(folder, 'scripts/.cache'), { recursive: true })
  writeFileSync(
    join(folder, 'SKILL.md'),
    `---\nname: The ${slug}\ndescription: Reports\nicon: 📈\n---\nReport.`,
  )
  return folder
}

test('a skill of the market is installed, switched off and deleted again', async () => {
  const onChanged = vi.fn()
  client.on('skills:changed', onChanged)
  const slug = 'table-check'
  // Gives undefined, not false, if the market doesn't list the slug, so the checks for false also
  // prove that it is offered.
  const isInstalled = async () =>
    (await call<SkillMarketplaceItem[]>('marketplaceList')).find((item) => item.slug === slug)?.installed
  expect(await isInstalled()).toBe(false)
  const installed = await call('marketplaceInstall', slug)
  expect(installed).toMatchObject({ id: slug, slug, installedPath: expect.stringContaining(slug) })
  expect(await isInstalled()).toBe(true)
  // A window whose list is older offers it still, though the skill may be the user's own by now.
  await expect(call('marketplaceInstall', slug)).rejects.toThrow(`There is a skill ${slug} already`)
  expect(await findSkill(slug)).toMatchObject({ source: 'provider', enabled: true, providerLevel: 'user' })
  await call('setEnabled', slug, false)
  expect(await findSkill(slug)).toMatchObject({ enabled: false })
  await call('delete', slug)
  expect(await isInstalled()).toBe(false)
  // One event each for installing, switching off and deleting. The refused second installation
  // sent none.
  expect(onChanged).toHaveBeenCalledTimes(3)
  await expect(call('marketplaceInstall', 'nothing')).rejects.toThrow('Unknown marketplace skill: nothing')
})

test('the workspace’s own skill shows its files, and goes with its folder', async () => {
  const folder = writeSkill('report')
  // The link's target doesn't exist. Listing must still succeed and show it as a file. It comes
  // before SKILL.md because names are compared by language rules and not by character code, which
  // would put capitals first.
  symlinkSync('/nowhere', join(folder, 'a-link'))
  expect(await findSkill('report')).toMatchObject({
    metadata: { name: 'The report', description: 'Reports', icon: '📈' },
    path: folder,
  })
  // The size is in bytes: the text for 'report' has 64, four of them for the icon. A change to the
  // template or the slug changes it.
  expect(await call<SkillFile[]>('getFiles', 'report')).toMatchObject([
    { name: 'scripts', type: 'directory', children: [] },
    { name: 'a-link', type: 'file' },
    { name: 'SKILL.md', type: 'file', size: 64 },
  ])
  // A slug that points out of the skills folder lists nothing, while deleting by it is refused
  // with an error, as is a missing skill.
  expect(await call('getFiles', '..')).toEqual([])
  for (const slug of ['..', 'missing']) await expect(call('delete', slug)).rejects.toThrow()
  await call('delete', 'report')
  expect(existsSync(folder)).toBe(false)
})

test('a skill that can’t be read is missing in the engine’s list, and the user hears of it', async () => {
  const path = join(writeSkill('draft'), 'SKILL.md')
  // Replaces the valid text with one that has no header, so name and description are gone.
  writeFileSync(path, 'Report.')
  // The list has to be asked for first: reading it is what brings the problem up, and the next
  // line then collects it.
  expect(await findSkill('draft')).toBeUndefined()
  expect(await client.invoke('server:takeStorageProblems')).toContainEqual({ kind: 'left-out', path })
})
