/*
 * Checks the two helpers for backends that run the session's tools on their own: one hands a plan
 * or a sign-in to the user, the other prepares a question to another model. Both tests work on one
 * session folder on disk, with mocks in place of the user interface and the model.
 */
import { ensureSessionDir } from '@lumet/shared/sessions/session-folders'
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { getLastPlanFilePath } from './plans/submitted-plans'
import {
  mergeSessionScopedToolCallbacks,
  unregisterSessionScopedToolCallbacks,
} from './session-tool-callbacks'
import { handleSessionMcpToolCompletion, preExecuteCallLlm } from './tools-run-elsewhere'

const workspacePath = mkdtempSync(join(homedir(), 'workspace-'))
const place = { sessionId: 's1', workspacePath }
const folder = ensureSessionDir(workspacePath, 's1')

test('a plan and a sign-in reach the user, whoever ran the tool', async () => {
  const [onPlanSubmitted, onAuthRequest] = [vi.fn(), vi.fn()]
  // Registered under the session's id, which is how the tool pool created inside the helper finds
  // these mocks.
  mergeSessionScopedToolCallbacks('s1', { onPlanSubmitted, onAuthRequest })
  const planPath = join(folder, 'plans', 'p.md')
  writeFileSync(planPath, '# P')
  mkdirSync(join(workspacePath, 'sources/crm'), { recursive: true })
  const source = { slug: 'crm', name: 'CRM', type: 'api' }
  writeFileSync(join(workspacePath, 'sources/crm/config.json'), JSON.stringify(source))

  await handleSessionMcpToolCompletion(place, 'SubmitPlan', { planPath })
  expect(onPlanSubmitted).toHaveBeenCalledExactlyOnceWith(planPath)
  expect(getLastPlanFilePath('s1')).toBe(planPath)
  // A plan path that is not accepted comes back as an error result; the call does not throw.
  const outside = await handleSessionMcpToolCompletion(place, 'SubmitPlan', { planPath: '/etc/passwd' })
  expect(outside).toMatchObject({ isError: true })

  await handleSessionMcpToolCompletion(place, 'source_credential_prompt', { sourceSlug: 'crm' })
  // The arguments name no mode: `bearer` is filled in by the helper, and the source's name comes
  // from the config written above.
  expect(onAuthRequest).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ type: 'credential', mode: 'bearer', sourceName: 'CRM' }),
  )
  // This tool hands nothing over to the user, so the helper returns before it creates a pool.
  expect(await handleSessionMcpToolCompletion(place, 'call_llm', { prompt: 'x' })).toBeUndefined()
  // Removing the callbacks also makes the session forget its last plan.
  unregisterSessionScopedToolCallbacks('s1')
  expect(getLastPlanFilePath('s1')).toBeUndefined()
})

test('a question to another model takes the files of its session along', async () => {
  writeFileSync(join(folder, 'a.txt'), 'one')
  const queryLlm = vi.fn(async () => ({ text: 'Fine' }))
  const input = { prompt: 'Sum up', attachments: ['a.txt'] }
  expect(await preExecuteCallLlm(place, { queryLlm }, input)).toEqual({ text: 'Fine' })
  // The attachment is gone as a field: its text stands before the prompt, wrapped in a tag with
  // the path as it was given.
  expect(queryLlm).toHaveBeenCalledWith({ prompt: '<file path="a.txt">\none\n</file>\n\nSum up' })
  // A prompt of blanks alone counts as none.
  await expect(preExecuteCallLlm(place, { queryLlm }, { prompt: ' ' })).rejects.toThrow('Prompt is required')
})
