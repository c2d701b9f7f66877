import { call, push } from '../contract'

export const AUTOMATIONS = {
  getAutomations: call('automations:get'),
  testAutomation: call('automations:test'),
  setAutomationEnabled:
    call<(workspaceId: string, event: string, index: number, enabled: boolean) => Promise<void>>(
      'automations:setEnabled',
    ),
  duplicateAutomation:
    call<(workspaceId: string, event: string, index: number) => Promise<void>>('automations:duplicate'),
  deleteAutomation:
    call<(workspaceId: string, event: string, index: number) => Promise<void>>('automations:delete'),
  getAutomationHistory: call('automations:getHistory'),
  getAutomationLastExecuted: call<(workspaceId: string) => Promise<Record<string, number>>>(
    'automations:getLastExecuted',
  ),
  replayAutomation: call('automations:replay'),
  onAutomationsChanged: push<[workspaceId: string]>('automations:changed'),
}
