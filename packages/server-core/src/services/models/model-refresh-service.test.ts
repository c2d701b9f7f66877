/*
 * Tests how the service fetches, shares and keeps the models of a connection, with a mocked
 * fetcher in place of an engine. The first test is one long sequence on a single service: each
 * step relies on the models that earlier steps left behind. The second uses fake timers to follow
 * the repeated refreshes.
 */
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import { addLlmConnection, createOrvanCodeConnection } from '@lumet/shared/config/connections/llm-connections'
import type { EngineModel } from '@lumet/shared/dadud/core/agent-types'
import { beforeAll, expect, test, vi } from 'vitest'
import type { ConnectionModelState } from '../../sessions/host-seams'
import { ModelRefreshService } from './model-refresh-service'

const model = (id: string): EngineModel => ({
  id,
  name: id,
  shortName: id,
  description: '',
  provider: 'orvan',
})
const log = { debug: vi.fn(), info: vi.fn(), warn: vi.fn(), error: vi.fn() }
const slug = 'orvan-code'

beforeAll(() => {
  saveConfig(createEmptyConfig())
  addLlmConnection({ ...createOrvanCodeConnection(), defaultModel: 'mine' })
})

test('callers share a refresh, and only one that finds models changes what is known', async () => {
  const fetchModels = vi.fn<() => Promise<ConnectionModelState>>()
  const service = new ModelRefreshService({ orvan: { refreshIntervalMs: 0, fetchModels } }, log)
  const connection = createOrvanCodeConnection()
  // Before any refresh there is nothing to attach, and the very same object comes back.
  expect(service.attachRuntimeModelState(connection)).toBe(connection)

  fetchModels.mockResolvedValueOnce({ models: [model('a')], serverDefault: 'a' })
  // The second call starts while the first is still under way and joins it, so one fetch serves
  // both.
  await Promise.all([service.refreshNow(slug), service.refreshNow(slug)])
  expect(fetchModels).toHaveBeenCalledOnce()

  // Only one rejection is prepared, and it has to reach both callers.
  fetchModels.mockRejectedValueOnce(new Error('engine gone'))
  const both = await Promise.allSettled([service.refreshNow(slug), service.refreshNow(slug)])
  expect(both.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  // An empty list counts as a failure, so it can't replace the models already known.
  fetchModels.mockResolvedValueOnce({ models: [] })
  await expect(service.refreshNow(slug)).rejects.toThrow('no ACP models available')
  // A slug without a connection is passed over without an error.
  await service.refreshNow('unknown')
  // Model `a` has outlived both failures, and the connection's own default stands against the
  // server's `a`.
  expect(service.attachRuntimeModelState({ ...connection, defaultModel: 'mine' })).toMatchObject({
    defaultModel: 'mine',
    models: [{ id: 'a' }],
  })

  const state = { models: [model('b')], serverDefault: 'b' }
  expect(service.setRuntimeModelState(slug, state)).toBe(true)
  // The result tells whether anything changed: the same state again gives false, while a new
  // server default alone gives true.
  expect(service.setRuntimeModelState(slug, state)).toBe(false)
  expect(service.setRuntimeModelState(slug, { ...state, serverDefault: 'c' })).toBe(true)
  service.stopAll()
  // Stopping also forgets the models.
  expect(service.getRuntimeModelState(slug)).toBeUndefined()
})

test('a provider that wants it is asked again and again until the service stops', async () => {
  vi.useFakeTimers()
  const fetchModels = vi.fn(() => Promise.reject(new Error('down')))
  const service = new ModelRefreshService({ orvan: { refreshIntervalMs: 1000, fetchModels } }, log)
  service.startAll()
  await vi.advanceTimersByTimeAsync(2500)
  // One fetch at the start, then at 1000 and 2000 ms, makes three within 2500 ms; a failed one
  // doesn't end the series.
  expect(fetchModels).toHaveBeenCalledTimes(3)
  service.stopAll()
  await vi.advanceTimersByTimeAsync(5000)
  expect(fetchModels).toHaveBeenCalledTimes(3)
  vi.useRealTimers()
})
