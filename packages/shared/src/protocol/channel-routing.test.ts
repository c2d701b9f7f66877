/*
 * Pins down the channel catalogue and its split into two sets, so that adding or moving a channel
 * fails here until the counts are updated.
 */
import { expect, test } from 'vitest'
import { RPC_CHANNELS } from './channel-names'
import { isLocalOnly, LOCAL_ONLY_CHANNELS, REMOTE_ELIGIBLE_CHANNELS } from './channel-routing'

const catalogue = Object.values(RPC_CHANNELS).flatMap((group) => Object.values(group))

test('names each channel once', () => {
  // A set drops repeats, so two keys with the same string make it smaller than the list.
  expect(new Set(catalogue).size).toBe(catalogue.length)
  expect(catalogue).toHaveLength(362)
})

test('draws one line through the catalogue', () => {
  // 161 + 164 = 325 of 362, so 37 channels stand in neither set.
  expect(LOCAL_ONLY_CHANNELS.size).toBe(161)
  expect(REMOTE_ELIGIBLE_CHANNELS.size).toBe(164)
  expect([...LOCAL_ONLY_CHANNELS].filter((channel) => REMOTE_ELIGIBLE_CHANNELS.has(channel))).toEqual([])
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
