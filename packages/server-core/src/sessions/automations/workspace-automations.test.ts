/*
 * Checks when a workspace's automations run, are refused, or are written down after a server was
 * killed. The tests that start automations first write `automations.json` into the workspace's
 * folder, call `startAutomations`, fetch the system that it left in `context.automationSystems`,
 * and then report a change or emit an event to it. A fake `executePromptAutomation` takes the
 * place of real sessions, so its calls show what got through. What was refused or cut short shows
 * in the log, the history and `runsAtWork`.
 */
import type { AutomationSystem } from '@lumet/shared/automations/automation-system'
import {
  appendAutomationHistoryEntry,
  readAutomationHistory,
} from '@lumet/shared/automations/history/history-store'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createTestContext } from '../fixtures/test-context'
import { getAutomationMetadata } from '../managed-session'
import type { PromptAutomation } from './prompt-automations'
import { recordCutRuns, startAutomations } from './workspace-automations'

test('two automations whose sessions set off each other run once each', async () => {
  const started: (string | undefined)[] = []
  const context = createTestContext({
    executePromptAutomation: async (_workspaceId, { automationName, automationIds }: PromptAutomation) => {
      started.push(automationName)
      // `findCauses` reads the `automationIds` of the session that changed, so the fake has to
      // hand them on: without them, `a` and `b` would set each other off without end.
      const { id } = context.addSession(`s${started.length}`, {
        triggeredBy: { timestamp: 1, automationIds },
      })
      // Its agent marks it as done in the end.
      void system.updateSessionMetadata(id, { sessionStatus: 'done' })
      return { sessionId: id, ended: Promise.resolve({ sessionId: id }) }
    },
  })
  const { workspace } = context.addSession('first')
  const matcher = (id: string) => ({
    id,
    name: id,
    matcher: 'done',
    actions: [{ type: 'prompt', prompt: id }],
  })
  const automations = { SessionStatusChange: [matcher('a'), matcher('b')] }
  writeFileSync(join(workspace.rootPath, 'automations.json'), JSON.stringify({ automations }))
  startAutomations(context, workspace.rootPath, workspace.id)
  const system = context.automationSystems.get(workspace.rootPath)!
  await system.updateSessionMetadata('first', { sessionStatus: 'done' })
  // Each of the first two sets off the other one, which ends there.
  await vi.waitFor(() => expect(context.log.warn).toHaveBeenCalledTimes(6))
  // `first` starts s1 with the ids [a] and s2 with [b]. Then s1 sets off `b` with [a, b], s2 sets
  // off `a` with [b, a], and each is refused its own automation: two warnings. s3 and s4 carry
  // both ids and are refused twice each, which makes six.
  expect(started).toEqual(['a', 'b', 'b', 'a'])
  void system.dispose()
})

test('runs that a killed server left are written down once, though it may have done that already', async () => {
  const deleteSession = vi.fn(async () => {})
  const context = createTestContext({ ensureMessagesLoaded: async () => {}, deleteSession })
  const answer = { id: 'a', role: 'assistant', content: 'Done', timestamp: 1 } as const
  // In the middle of its work, the power went.
  const call = { ...answer, role: 'tool', toolName: 'Bash' } as const
  // `told` is in the history already, so it gets no second entry. `cut` ends with an answer and
  // counts as done. `dark` has only an intermediate answer and a tool call behind it, so it counts
  // as interrupted. `empty` never got its prompt: its session is deleted, and its entry has no
  // session id.
  const messages = {
    told: [answer],
    cut: [answer],
    dark: [{ ...answer, isIntermediate: true }, call],
    empty: [],
  }
  for (const [id, said] of Object.entries(messages)) {
    const { workspace } = context.addSession(id, { messages: said })
    context.runsAtWork.add(id, { workspaceRoot: workspace.rootPath, matcherId: 'watch', prompt: 'Look' })
  }
  const { rootPath } = context.sessions.get('told')!.workspace
  appendAutomationHistoryEntry(rootPath, { id: 'watch', ts: 1, ok: true, sessionId: 'told' })
  recordCutRuns(context)
  // `record` appends to the history before it removes the note, so once the list is empty the
  // history can be read.
  await vi.waitFor(() => expect(context.runsAtWork.list()).toEqual([]))
  const runs = readAutomationHistory(rootPath, 'watch').map(({ sessionId, ok }) => `${sessionId} ${ok}`)
  expect(new Set(runs)).toEqual(new Set(['told true', 'cut true', 'dark false', 'undefined false']))
  expect(deleteSession.mock.calls).toEqual([['empty']])
})

test('an automation of which a hundred runs wait for an answer begins no further one, and says so', async () => {
  const executePromptAutomation = vi.fn()
  const context = createTestContext({ executePromptAutomation })
  const { workspace } = context.addSession('first')
  const { rootPath: workspaceRoot } = workspace
  const automations = { FlagChange: [{ id: 'a', actions: [{ type: 'prompt', prompt: 'Load' }] }] }
  writeFileSync(join(workspaceRoot, 'automations.json'), JSON.stringify({ automations }))
  // Only notes with the same folder and the same matcher id count towards the limit, which refuses
  // once there are 100: with 99 of them this run would still begin.
  for (let n = 0; n < 100; n++) {
    context.runsAtWork.add(`run-${n}`, { workspaceRoot, matcherId: 'a', prompt: 'Load' })
  }
  startAutomations(context, workspaceRoot, workspace.id)
  const system = context.automationSystems.get(workspaceRoot)!
  await system.updateSessionMetadata('first', { isFlagged: true })
  const error = expect.stringContaining('wait for an answer') as string
  expect(readAutomationHistory(workspaceRoot, 'a')).toMatchObject([{ ok: false, error }])
  expect(executePromptAutomation).not.toHaveBeenCalled()
  void system.dispose()
})

test('what a chat has when its workspace comes back sets nothing off', async () => {
  const executePromptAutomation = vi.fn()
  const context = createTestContext({ executePromptAutomation })
  // The chat has to exist before `startAutomations`, which takes over what the chats have just
  // once, at its end. The same matchers hang on three events, so a label, a flag or a status taken
  // for news would call the mock.
  const managed = context.addSession('old', { labels: ['urgent'], isFlagged: true, sessionStatus: 'done' })
  const matchers = [{ id: 'a', actions: [{ type: 'prompt', prompt: 'Report' }] }]
  const automations = { LabelAdd: matchers, FlagChange: matchers, SessionStatusChange: matchers }
  const { rootPath, id } = managed.workspace
  writeFileSync(join(rootPath, 'automations.json'), JSON.stringify({ automations }))
  startAutomations(context, rootPath, id)
  const system = context.automationSystems.get(rootPath)!
  expect(await system.updateSessionMetadata('old', getAutomationMetadata(managed))).toEqual([])
  expect(executePromptAutomation).not.toHaveBeenCalled()
  void system.dispose()
})

test('an automation that edits the labels at their change sets itself off only when the user edits them, too', async () => {
  // The mock returns undefined, at which `runPrompt` catches an error and records a failed run.
  // That doesn't matter here, since only the calls are counted.
  const executePromptAutomation = vi.fn()
  const context = createTestContext({ executePromptAutomation })
  const triggeredBy = { timestamp: 1, automationIds: ['tidy'] }
  const { workspace } = context.addSession('run', { triggeredBy, isProcessing: true })
  const automations = {
    LabelConfigChange: [{ id: 'tidy', actions: [{ type: 'prompt', prompt: 'Tidy up' }] }],
  }
  writeFileSync(join(workspace.rootPath, 'automations.json'), JSON.stringify({ automations }))
  startAutomations(context, workspace.rootPath, workspace.id)
  const system = context.automationSystems.get(workspace.rootPath)!
  await system.emitLabelConfigChange()
  expect(executePromptAutomation).not.toHaveBeenCalled()
  context.labelsOfUser.add(workspace.rootPath)
  await system.emitLabelConfigChange()
  expect(executePromptAutomation).toHaveBeenCalledOnce()
  // With the user's edit forgotten, it is the end of the session's work alone that lets the next
  // event through: a session that isn't processing is no cause.
  context.labelsOfUser.clear()
  context.sessions.get('run')!.isProcessing = false
  await system.emitLabelConfigChange()
  expect(executePromptAutomation).toHaveBeenCalledTimes(2)
  void system.dispose()
})

test('what is made up for after a sleep waits until the machine has its network again', async () => {
  const executePromptAutomation = vi.fn()
  const context = createTestContext({ executePromptAutomation })
  const { workspace } = context.addSession('first')
  const { id: workspaceId, rootPath } = workspace
  const SchedulerTick = [{ id: 'a', cron: '* * * * *', actions: [{ type: 'prompt', prompt: 'Report' }] }]
  writeFileSync(join(rootPath, 'automations.json'), JSON.stringify({ automations: { SchedulerTick } }))
  startAutomations(context, rootPath, workspaceId)
  const system = context.automationSystems.get(rootPath) as AutomationSystem
  const timestamp = Date.now()
  // With `since`, the tick makes up for the three minutes before it. Such prompts have a `dueAt`,
  // for which `runPrompt` waits 20 seconds before anything else, far longer than this test takes.
  await system.emit('SchedulerTick', { workspaceId, timestamp, since: timestamp - 180_000 })
  expect(executePromptAutomation).not.toHaveBeenCalled()
  // Without `since` nothing is late, so this one runs at once, and the single call shows that the
  // earlier one is still waiting.
  await system.emit('SchedulerTick', { workspaceId, timestamp })
  expect(executePromptAutomation).toHaveBeenCalledOnce()
  void system.dispose()
})
