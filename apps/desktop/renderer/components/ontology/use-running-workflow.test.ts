/*
 * Checks createRunningWorkflowAtom in a bare jotai store, without React. The window knows the
 * workspace as "here", while the session carries the server's id "there"; the lookup must join the
 * two.
 */
import type { Session } from '@lumet/shared/sessions/session-projection'
import { createStore } from 'jotai'
import { expect, test } from 'vitest'
import { addSessionAtom } from '@/atoms/session-writes'
import { workspacesAtom } from '@/atoms/window-state'
import { createRunningWorkflowAtom } from './use-running-workflow'

test('an agent at work is found also in a workspace whose server knows it by another id', () => {
  const store = createStore()
  const remoteServer = { url: 'wss://far', token: 't', remoteWorkspaceId: 'there' }
  store.set(workspacesAtom, [
    { id: 'here', slug: 'w', name: 'W', rootPath: '/w', createdAt: 0, remoteServer },
  ])
  const place = { dataSourceId: 'shop', database: 'sales' }
  const session = { id: 's', workspaceId: 'there', name: 'Ontology: ontology-build', isProcessing: true }
  // The cast lets the session carry just the fields that this lookup needs.
  store.set(addSessionAtom, { ...session, ...place } as Session)
  const find = (workspaceId: string) =>
    store.get(createRunningWorkflowAtom(store, 'ontology-build', { workspaceId, ...place }))
  // The second lookup shows that an unrelated workspace doesn't get the session.
  expect([find('here'), find('elsewhere')]).toEqual(['s', undefined])
})
