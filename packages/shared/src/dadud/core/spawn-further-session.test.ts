/*
 * Checks how `spawnFurtherSession` refuses, answers or passes on a request, using a stub agent
 * whose session handler is a mock.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { spawnFurtherSession } from './spawn-further-session'

const createAgent = () => ({
  onSpawnSession: vi.fn(async () => ({ sessionId: 's2', name: 'S', status: 'started' as const })),
  getAllSources: () => [],
  isSourceServerActive: () => false,
  getPermissionMode: () => 'ask' as const,
})

test('a further session needs a prompt, or asks what there is', async () => {
  const agent = createAgent()
  // A prompt of one space is trimmed to nothing and counts as missing.
  await expect(spawnFurtherSession(agent, { prompt: ' ' })).rejects.toThrow('prompt is required')
  expect(await spawnFurtherSession(agent, { help: true })).toMatchObject({
    defaults: { permissionMode: 'ask' },
  })
  await spawnFurtherSession(agent, { prompt: 'Go', workingDirectory: '~/data' })
  // Exactly one call is recorded, so neither the refused prompt nor the help request reached the
  // handler, and `~` was expanded on the way.
  expect(agent.onSpawnSession.mock.calls).toEqual([
    [{ prompt: 'Go', workingDirectory: join(homedir(), 'data') }],
  ])
  await expect(
    spawnFurtherSession({ ...agent, onSpawnSession: undefined }, { prompt: 'Go' }),
  ).rejects.toThrow('spawn_session is not available in this context.')
})
