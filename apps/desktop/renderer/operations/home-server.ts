import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import {
  isBetweenServersAtom,
  isOnWindowServer,
  windowWorkspaceIdAtom,
  workspacesAtom,
} from '@/atoms/window-state'
import { callOverCuts } from '../../transport/call-over-cuts'
import type { Root } from './root'
import { waitUntilMoved } from './switch-workspace'

/** Another server doesn't know the chat, or knows another one by its id. */
export function isAwayFrom({ store, workspaceSwitch }: Root, home: Workspace | null): boolean {
  // Its way back has failed.
  if (!workspaceSwitch.target && store.get(isBetweenServersAtom)) return true
  const present = workspaceSwitch.target ?? store.get(windowWorkspaceIdAtom)
  const workspace = store.get(workspacesAtom).find(({ id }) => id === present)
  return !!home && !!workspace && !isOnWindowServer(home, workspace)
}

/** For something of a chat whose home is this workspace. Once a cut line is back, the window may have gone elsewhere. */
export function callHomeServer<Result>(
  root: Root,
  home: Workspace | null,
  call: (api: Root['api']) => Promise<Result>,
): Promise<Result> {
  const requireHome = () => {
    if (isAwayFrom(root, home)) throw new Error('The window has left the server of this chat')
  }
  return callOverCuts(root.api, async () => {
    requireHome()
    // On the way back, calls still go to the other server.
    if (root.store.get(isBetweenServersAtom)) await waitUntilMoved(root)
    requireHome()
    return call(root.api)
  })
}
