/*
 * Checks the stored list of data sources against real files in the home folder: damage, unreadable
 * files, secrets, ids and model folders. The tests share one list that grows from test to test, so
 * they look for their own records or write the file anew.
 */
import { ensureConfigDir } from '@lumet/shared/config/config-defaults'
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import { getHomeConfigDir } from '@lumet/shared/config/user-folder'
import { removeWithCopy } from '@lumet/shared/utils/good-copy'
import {
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createDataSource, deleteDataSource, loadDataSources, updateDataSource } from './data-source-store'

test.each(['[{ "id"', '{}'])('a damaged list of data sources is set aside: %s', async (damaged) => {
  const path = join(getHomeConfigDir(), 'data-sources.json')
  mkdirSync(getHomeConfigDir(), { recursive: true })
  // The list is stored with a copy. One left by the former case could be read in place of the
  // damaged text.
  removeWithCopy(path)
  writeFileSync(path, damaged)
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const login = { host: 'localhost', port: 5432, user: 'me', password: 'secret', database: 'shop' }
  const added = await createDataSource({ name: 'Shop', ...login })
  // Its page sends it again when the line was cut before the answer.
  expect(await createDataSource({ name: 'Shop', ...login })).toEqual(added)
  expect(loadDataSources()).toEqual([added])
  // The name of the file that was set aside appears only in the warning, so it is taken from
  // there.
  const kept = warn.mock.calls
    .flat()
    .join('\n')
    .match(/kept as (\S+)/)![1]!
  expect(readFileSync(kept, 'utf8')).toBe(damaged)
  warn.mockRestore()
})

test('a list that can’t be looked at now, as on a drive that fails, is not taken for a missing one', () => {
  const path = join(getHomeConfigDir(), 'data-sources.json')
  const stored = loadDataSources()
  rmSync(path)
  // A link to itself exists but can't be followed: reading it fails with another error than that
  // of a missing file.
  symlinkSync(path, path)
  expect(loadDataSources()).toEqual(stored)
  // Had the list been taken for missing, an empty one would have been written in place of the
  // link.
  expect(lstatSync(path).isSymbolicLink()).toBe(true)
  rmSync(path)
})

test('a stored password goes to no other host', async () => {
  const login = { user: 'me', password: 'secret', database: 'shop' }
  const { id } = await createDataSource({ name: 'Kept', host: 'db.example', port: 5432, ...login })
  // An empty password counts as none given, so it doesn't allow the change of host.
  await expect(updateDataSource(id, { host: 'evil.example', password: '' })).rejects.toThrow('password again')
  expect(loadDataSources().find((one) => one.id === id)).toMatchObject({ host: 'db.example' })
  // Another port on the same host needs no password.
  expect(await updateDataSource(id, { host: 'db.example', port: 6432 })).toMatchObject({ port: 6432 })
  expect(await updateDataSource(id, { host: 'new.example', password: 'secret' })).toMatchObject({
    host: 'new.example',
  })
})

test('what was bound to a deleted data source finds it again when the same one is added, and no other', async () => {
  ensureConfigDir()
  // Ids of deleted data sources are kept in this config, so it starts empty.
  saveConfig(createEmptyConfig())
  const login = { host: 'localhost', port: 5433, user: 'me', password: 'secret', database: 'shop' }
  const { id } = await createDataSource({ name: 'Client A', ...login })
  await deleteDataSource(id)
  // Through a tunnel, another client's server has the same address.
  expect((await createDataSource({ name: 'Client B', ...login })).id).not.toBe(id)
  // Name, host, port, user and database are the same as those of the deleted one, so its id is
  // given back.
  expect((await createDataSource({ name: 'Client A', ...login })).id).toBe(id)
  // Write access isn't part of that identity, so the former id is looked up again. But it is in
  // use by now, and a new one is made.
  expect((await createDataSource({ name: 'Client A', ...login, enableWrite: true })).id).not.toBe(id)
})

test('each server has a folder of its own for its models, and keeps the one it has', async () => {
  const path = join(getHomeConfigDir(), 'data-sources.json')
  // Records without a model folder get one when they are loaded. The first on db.example has the
  // bare host name, as none there uses port 5432. On other.example the one at 5432 has it, though
  // it comes second.
  const old = [
    { id: 'a', host: 'db.example', port: 5433 },
    { id: 'b', host: 'db.example', port: 5434 },
    { id: 'c', host: 'other.example', port: 5433 },
    { id: 'd', host: 'other.example', port: 5432 },
  ]
  writeFileSync(path, JSON.stringify(old))
  const login = { name: 'New', user: 'me', database: 'shop' }
  const add = (host: string, port: number) => createDataSource({ ...login, host, port })
  // The bare name already belongs to the server at 5433, so this one gets its port added, while
  // the next shares the folder of the old record with the same address.
  await add('db.example', 5432)
  await add('db.example', 5433)
  // Colons become hyphens in a folder name: '::1' gives '--1'.
  const local = await add('::1', 5432)
  const folders = () => loadDataSources().map(({ modelFolder }) => modelFolder)
  const ofOld = ['db.example', 'db.example+5434', 'other.example+5433', 'other.example']
  const ofNew = ['db.example+5432', 'db.example']
  expect(folders()).toEqual([...ofOld, ...ofNew, '--1'])
  // The server has moved to another port, then to another host.
  await updateDataSource(local.id, { port: 5499 })
  expect(folders().at(-1)).toBe('--1+5499')
  await updateDataSource(local.id, { host: 'new.example' })
  expect(folders().at(-1)).toBe('new.example+5499')
})

test('models go along to the new address of their server, and stay for whoever stays', async () => {
  const folder = (name: string) => join(homedir(), '.orvan/ontology', name)
  // No password is stored for these, so their host can be changed without giving one.
  const add = (name: string, database: string) =>
    createDataSource({ name, user: 'me', port: 5432, host: 'old.example', database })
  const [shop, stock, reader] = [await add('a', 'shop'), await add('b', 'stock'), await add('c', 'stock')]
  for (const name of ['shop', 'stock', 'logs']) mkdirSync(folder(`old.example/${name}`), { recursive: true })
  writeFileSync(folder('old.example/stock/a.yaml'), 'name: a')
  // Two of the three move away. The third still reads the stock database at the old address.
  for (const { id } of [shop, stock]) await updateDataSource(id, { host: 'new.example' })
  expect(readFileSync(folder('new.example/stock/a.yaml'), 'utf8')).toBe('name: a')
  expect(readdirSync(folder('new.example'))).toEqual(['shop', 'stock'])
  // The shop folder is moved, as nobody there needs it any more. The stock folder is in both
  // places, and logs, which no data source names, stays with the one that remains.
  expect(readdirSync(folder('old.example'))).toEqual(['logs', 'stock'])
  await updateDataSource(reader.id, { host: 'newer.example' })
  // The last one to leave takes along everything that is left, logs included, and the old folder
  // is gone.
  expect(readdirSync(folder('newer.example'))).toEqual(['logs', 'stock'])
  expect(existsSync(folder('old.example'))).toBe(false)
})
