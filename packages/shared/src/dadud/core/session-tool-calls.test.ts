/*
 * Checks how completed session tools reach the callbacks of their owner, and how a request for a
 * further session is checked and passed on. A fake agent with recording callbacks and no sources
 * stands in for the backend.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { handleSessionToolCompletion, spawnSession } from './session-tool-calls'

const createAgent = () => ({
  onPlanSubmitted: vi.fn(),
  onAuthRequest: vi.fn(),
  onSpawnSession: vi.fn(async () => ({ sessionId: 's2', name: 'S', status: 'started' as const })),
  // With no source to look up, the sign-in request below has to use the slug "crm" as the source's
  // name.
  getAllSources: () => [],
  isSourceServerActive: () => false,
  getPermissionMode: () => 'ask' as const,
})

test('a submitted plan and a wish to sign in reach the owner', () => {
  const agent = createAgent()
  handleSessionToolCompletion(agent, 's1', 'SubmitPlan', { planPath: '/p.md' })
  handleSessionToolCompletion(agent, 's1', 'source_credential_prompt', { sourceSlug: 'crm', hint: 'Ask Ann' })
  // Carries a slug but is no sign-in tool, so the expected list of requests below still has one
  // item.
  handleSessionToolCompletion(agent, 's1', 'read_file', { sourceSlug: 'crm' })
  expect(agent.onPlanSubmitted.mock.calls).toEqual([['/p.md']])
  expect(agent.onAuthRequest.mock.calls).toMatchObject([
    [
      {
        type: 'credential',
        sessionId: 's1',
        sourceSlug: 'crm',
        sourceName: 'crm',
        mode: 'bearer',
        hint: 'Ask Ann',
      },
    ],
  ])
})

test('a further session needs a prompt, or asks what there is', async () => {
  const agent = createAgent()
  // Blanks alone count as no prompt, since the text is trimmed for the check.
  await expect(spawnSession(agent, { prompt: ' ' })).rejects.toThrow('prompt is required')
  expect(await spawnSession(agent, { help: true })).toMatchObject({ defaults: { permissionMode: 'ask' } })
  await spawnSession(agent, { prompt: 'Go', workingDirectory: '~/data' })
  // One call in all: neither the blank prompt nor the request for help opened a session. The tilde
  // was expanded on the way.
  expect(agent.onSpawnSession.mock.calls).toEqual([
    [{ prompt: 'Go', workingDirectory: join(homedir(), 'data') }],
  ])
  // The prompt is valid here, so that the check for the missing callback is reached.
  await expect(spawnSession({ ...agent, onSpawnSession: undefined }, { prompt: 'Go' })).rejects.toThrow(
    'spawn_session is not available in this context.',
  )
})
