/*
 * Feeds broadcastAvailableSkills a stubbed engine answer and two skills just installed, then reads
 * the slugs from the last argument of the last push.
 */
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { expect, test, vi } from 'vitest'
import type { HandlerDeps } from '../handler-deps'
import { broadcastAvailableSkills } from './available-skills'

const installed = (slug: string, name = slug): LoadedSkill => ({
  ...{ slug, metadata: { name, description: 'd' }, content: '', path: '' },
  source: 'provider',
})

test.each([
  [{ success: true, availableCommands: [], availableSkills: ['review'] }, ['review', 'tidy']],
  [{ success: false, error: 'No engine' }, ['new', 'tidy']],
])('windows hear of what the engine answers, and of what was just installed: %j', async (offer, heard) => {
  const push = vi.fn()
  const deps = {
    sessionManager: { refreshAvailableCommands: async () => offer },
    platform: { logger: { warn: vi.fn() } },
  } as unknown as HandlerDeps
  // The skill with slug new is named Review, so beside the engine's review it counts as known and
  // drops out. After a failed refresh nothing competes with it, and both installed skills are
  // pushed.
  const additional = [installed('new', 'Review'), installed('tidy')]
  await broadcastAvailableSkills({ push } as unknown as RpcServer, deps, 'w', {}, additional)
  const skills = (push.mock.lastCall as unknown[]).at(-1) as LoadedSkill[]
  expect(skills.map(({ slug }) => slug)).toEqual(heard)
})
