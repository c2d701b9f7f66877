import { SYSTEM } from '@lumet/shared/protocol/contracts/system'
import { parseDeepLink } from '@lumet/shared/protocol/deep-link'
import type { PushTarget, RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { DEEP_LINK_SCHEME, isSafeExternalUrl } from '@lumet/shared/utils/external-url'
import { requestClientOpenExternal } from '../../transport/client-requests'

/** Opens an address where the user sits; one of the app's own leads the window there instead. */
export async function openUrl(server: RpcServer, ctx: RequestContext, text: string): Promise<void> {
  const url = new URL(text)
  if (url.protocol === `${DEEP_LINK_SCHEME}:`) {
    // The sign-in that waits for this answer hears of it by another way.
    if (url.hostname === 'auth-callback') return
    if (navigateInApp(server, ctx, text)) return
  } else if (!isSafeExternalUrl(text)) {
    throw new Error(`Refused to open URL with blocked scheme: ${url.protocol}`)
  }
  const { opened, error } = await requestClientOpenExternal(server, ctx.clientId, text)
  if (!opened) throw new Error(`Cannot open URL on client: ${error}`)
}

/** False for a link that needs a window of its own, which only the system's way to the app opens. */
function navigateInApp(server: RpcServer, { clientId, workspaceId }: RequestContext, link: string): boolean {
  const target = parseDeepLink(link)
  if (!target || target.windowMode || (!target.view && !target.action)) return false
  const { workspaceId: linkedWorkspace, view, action, actionParams } = target
  let receiver: PushTarget = { to: 'client', clientId }
  if (linkedWorkspace && linkedWorkspace !== workspaceId) {
    if (!server.hasWorkspaceClients?.(linkedWorkspace)) return false
    receiver = { to: 'workspace', workspaceId: linkedWorkspace }
  }
  server.push(SYSTEM.onDeepLinkNavigate, receiver, view ? { view } : { action, actionParams })
  return true
}
