/*
 * Checks, in a bare jotai store, which source the window's workspace folder is read from. The
 * three expectations build on one another in the same store, so their order matters.
 */
import type { WorkspaceSettings } from '@lumet/shared/protocol/app-requests'
import { createStore } from 'jotai'
import { expect, test } from 'vitest'
import { workspaceSettingsAtom } from './page-cells'
import { windowWorkspaceIdAtom, workspaceFolderAtom, workspacesAtom } from './window-state'

test('the agents of another machine are never sent to a folder of this one', () => {
  const store = createStore()
  const remoteServer = { url: 'wss://far', token: 't', remoteWorkspaceId: 'there' }
  const workspace = { id: 'w', slug: 'w', name: 'W', rootPath: '/home/me/w', createdAt: 0 }
  store.set(windowWorkspaceIdAtom, 'w')
  store.set(workspacesAtom, [{ ...workspace, remoteServer }])
  // The list entry does have a rootPath, /home/me/w, but it is withheld until the settings bring
  // one.
  expect(store.get(workspaceFolderAtom)).toBeUndefined()
  store.set(workspaceSettingsAtom, { rootPath: '/srv/w' } as WorkspaceSettings)
  expect(store.get(workspaceFolderAtom)).toBe('/srv/w')
  // The settings still hold /srv/w here, yet a workspace without a remote server goes by its own
  // entry.
  store.set(workspacesAtom, [workspace])
  expect(store.get(workspaceFolderAtom)).toBe('/home/me/w')
})
