/*
 * Saves, loads and clears a conversation and a plan in a temporary configuration folder, and
 * checks that a cleared one loads as null.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { EMPTY_TOKEN_USAGE } from '../../sessions/token-usage'
import {
  clearWorkspaceConversation,
  clearWorkspacePlan,
  loadWorkspaceConversation,
  loadWorkspacePlan,
  saveWorkspaceConversation,
  saveWorkspacePlan,
} from './workspace-data'

test('a workspace keeps a conversation and a plan, also of a tool whose input refers to itself', () => {
  process.env.LUMET_CONFIG_DIR = mkdtempSync(join(tmpdir(), 'data-'))
  const circle: Record<string, unknown> = {}
  // JSON can't express a cycle, so without the replacement of this input the whole conversation
  // would fail to be written.
  circle.self = circle
  const ask = { id: 'a', type: 'user', content: 'Hello', timestamp: 1 } as const
  saveWorkspaceConversation(
    'w',
    [ask, { ...ask, id: 'b', type: 'tool', toolInput: circle }],
    EMPTY_TOKEN_USAGE,
  )
  // The message itself survives with its id; its input alone gives way to the placeholder.
  expect(loadWorkspaceConversation('w')?.messages).toMatchObject([
    ask,
    { id: 'b', toolInput: { error: '[non-serializable input]' } },
  ])
  clearWorkspaceConversation('w')
  expect(loadWorkspaceConversation('w')).toBeNull()

  const plan = {
    id: 'p',
    title: 'P',
    state: 'ready',
    context: '',
    steps: [],
    refinementRound: 0,
    createdAt: 1,
    updatedAt: 1,
  } as const
  // `as const` makes `steps` a readonly tuple, so a fresh array takes its place.
  saveWorkspacePlan('w', { ...plan, steps: [] })
  expect(loadWorkspacePlan('w')).toEqual(plan)
  clearWorkspacePlan('w')
  expect(loadWorkspacePlan('w')).toBeNull()
})
