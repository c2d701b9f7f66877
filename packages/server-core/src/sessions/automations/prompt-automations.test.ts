/*
 * Runs prompt automations against a scripted `sendMessage` and checks how each is judged from the
 * messages its session ends with. The workspace, source and skill are real files, while sessions
 * are made by the test context. The runs take their messages from a queue, so their order must
 * match it.
 */
import { ensureConfigDir } from '@lumet/shared/config/config-defaults'
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import { createWorkspaceAtPath } from '@lumet/shared/config/workspaces/workspace-folder'
import { addWorkspace } from '@lumet/shared/config/workspaces/workspace-registry'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import type { Message } from '@lumet/shared/sessions/message-types'
import { createSource } from '@lumet/shared/sources/create-source'
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createTestContext } from '../fixtures/test-context'
import { executePromptAutomation } from './prompt-automations'

/**
 * The result text is the same for success and failure, so only `isError` can tell them apart.
 * `message` is declared below, which works because this is called only once the tests run.
 */
const query = (isError: boolean): Message => ({
  ...message('tool', ''),
  toolName: 'mcp__tavrel__execute_select_sql',
  toolResult: 'No data source',
  isError,
})

const message = (role: Message['role'], content: string): Message => ({
  id: content,
  role,
  content,
  timestamp: 1,
})

test('a prompt gets a session with what it mentions, and its first turn tells how it went', async () => {
  ensureConfigDir()
  saveConfig(createEmptyConfig())
  const rootPath = mkdtempSync(join(homedir(), 'workspace-'))
  createWorkspaceAtPath(rootPath, 'Sales')
  const { id: workspaceId } = addWorkspace({ name: 'Sales', rootPath })
  const api = { baseUrl: 'https://crm.example', authType: 'none' } as const
  const { slug } = await createSource(rootPath, {
    name: 'crm',
    provider: 'crm',
    type: 'api',
    api,
    icon: '📇',
  })
  mkdirSync(join(rootPath, 'skills/report'), { recursive: true })
  writeFileSync(join(rootPath, 'skills/report/SKILL.md'), '---\nname: R\ndescription: R\n---\nReport.')

  const created: CreateSessionOptions[] = []
  // One entry for each of the first five runs. An early error followed by an answer counts as
  // success, as does a failed query followed by a good one. An error, interruption or sign-in
  // request at the end fails the run, and so does a last query that failed, whatever the assistant
  // says after it.
  const answers = [
    [message('error', 'Tried once'), query(true), query(false), message('assistant', 'Done')],
    [message('error', 'No key')],
    [message('assistant', 'Half'), message('info', 'Response interrupted')],
    [message('assistant', 'I need a key'), message('auth-request', 'Authentication required')],
    [query(false), query(true), message('assistant', 'It did not work')],
  ]
  const known: string[] = []
  const onSession = (id: string) => void known.push(id)
  const sendMessage = vi.fn(async (id: string) => {
    // The caller must have learnt the session's id before the first message goes out.
    expect(known.at(-1)).toBe(id)
    // Replaces the messages as if the turn had just ended. The queue is used up after five runs,
    // so the later ones bring their own implementation.
    context.sessions.get(id)!.messages = answers.shift()!
  })
  const context = createTestContext({
    createSession: async (_workspaceId, options = {}, onId) => {
      created.push(options)
      // Tells the id while the session is still being made, as the caller of `createSession`
      // expects.
      onId?.(`s${created.length}`)
      return { id: context.addSession(`s${created.length}`).id } as never
    },
    sendMessage,
  })
  const run = async (prompt: string, mentions: string[]) =>
    (await executePromptAutomation(context, workspaceId, { prompt, mentions, onSession })).ended

  expect(await run('x'.repeat(51), [slug, 'report', 'nobody'])).toEqual({ sessionId: 's1' })
  expect(await run('Short', ['nobody'])).toEqual({ sessionId: 's2', error: 'No key' })
  expect(await run('Stopped', [])).toEqual({ sessionId: 's3', error: 'Response interrupted' })
  expect(await run('Unsigned', [])).toEqual({ sessionId: 's4', error: 'Authentication required' })
  expect(await run('Unbound', [])).toEqual({ sessionId: 's5', error: 'No data source' })
  // Stands in for one run only. The agent reports its own skills here, and `daily` is one that the
  // model may not call.
  sendMessage.mockImplementationOnce(async (id) => {
    context.sessions.get(id)!.availableSkillDetails = [
      { name: 'report' },
      { name: 'sales_check' },
      { name: 'daily', modelInvocable: false },
    ]
  })
  // The mention is just `sales` while the prompt and the agent's skill say `sales_check`, and that
  // brings no remark. Only `daily` does, and as a remark it isn't an error.
  const called = await run('Do @report, @sales_check and @daily', ['report', 'sales', 'daily'])
  expect(called).toEqual({ sessionId: 's6', remark: 'There is no skill or source @daily' })
  // The session is deleted during its turn and has no messages to judge by, which counts as an
  // interruption.
  sendMessage.mockImplementationOnce(async (id) => {
    context.sessions.get(id)!.isDeleted = true
  })
  expect(await run('Deleted', [])).toEqual({ sessionId: 's7', error: 'Response interrupted' })
  // The 51 characters of the first prompt are cut to 50 plus dots. The mentioned source is
  // enabled, and without a known one the field stays undefined instead of an empty list.
  expect(created.slice(0, 2)).toMatchObject([
    { name: `Automation: ${'x'.repeat(50)}...`, ownPermissionMode: 'safe', enabledSourceSlugs: [slug] },
    { name: 'Automation: Short', enabledSourceSlugs: undefined },
  ])
  // Of the three mentions only the skill is passed on with the message: `crm` was enabled as a
  // source and `nobody` is neither.
  expect(sendMessage.mock.calls[0]).toContainEqual({ options: { skillSlugs: ['report'] } })
  // Exactly one event for each of the seven runs, also for those that failed.
  expect(context.events).toMatchObject(Array(7).fill({ type: 'session_created' }))
  expect(context.sessions.get('s1')?.triggeredBy).toEqual({ timestamp: expect.any(Number) })
})
