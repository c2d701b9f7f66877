/*
 * Holds the contract files against the merged table and its rules for names and channels. The
 * files are read from the folder, so a new one is checked without being listed here.
 */
import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { ALL_CONTRACTS, isLocalOnly } from './all-contracts'
import type { ContractFamily } from './contract'

const files = readdirSync(new URL('contracts', import.meta.url)).map((file) => file.replace('.ts', ''))
const modules = await Promise.all(
  files.map((file) => import(`./contracts/${file}.ts`) as Promise<Record<string, ContractFamily>>),
)
/**
 * Takes every export of a contract file as a family, so any other export there would upset these
 * tests.
 */
const contracts = modules.flatMap((module) =>
  Object.values(module).flatMap((family) => Object.entries(family)),
)

test('pages reach every family, and no name or channel is taken twice', () => {
  const names = contracts.map(([name]) => name)
  // A name taken twice shows as well: it appears twice on the left but just once among the
  // object's keys.
  expect(names.toSorted()).toEqual(Object.keys(ALL_CONTRACTS).toSorted())
  const channels = contracts.map(([, { channel }]) => channel)
  expect(channels.filter((channel, i) => channels.indexOf(channel) !== i)).toEqual([])
})

test('every method named "on…" listens, and only those', () => {
  // Matches "onChange" and "sessions.onChange", but not "once".
  const odd = contracts.filter(([name, { kind }]) => /(^|\.)on[A-Z]/.test(name) !== (kind === 'push'))
  expect(odd).toEqual([])
})

test.each([
  ['sessions:getForWorkspace', true],
  ['sessions:get', false],
  ['file:readUserAttachment', true],
  ['file:read', false],
  ['skills:openFinder', true],
  ['settings:getNetworkProxy', true],
  ['settings:getOrvanCoreSettings', false],
  ['__transport:reconnected', false],
])('%s stays local: %s', (channel, local) => expect(isLocalOnly(channel)).toBe(local))
