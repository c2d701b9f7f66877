import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createTestContext } from '../fixtures/test-context'
import type { PromptAutomation } from './prompt-automations'
import { startAutomations } from './workspace-automations'

test('two automations whose sessions set off each other run once each', async () => {
  const started: (string | undefined)[] = []
  const context = createTestContext({
    executePromptAutomation: async (_workspaceId, { automationName, automationIds }: PromptAutomation) => {
      started.push(automationName)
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
  expect(started).toEqual(['a', 'b', 'b', 'a'])
  void system.dispose()
})
