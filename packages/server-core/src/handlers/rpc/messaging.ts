/*
 * Hands the RPC calls for messaging on to the messaging service. The workspace comes from the
 * request context by way of workspaceOf, not from an argument of the call; only the check of a
 * token does without one. Handlers that await the service answer success once its work has ended,
 * and an error from it becomes the failure of the call.
 */
import { MESSAGING } from '@lumet/shared/protocol/contracts/messaging'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'

/** Always for the workspace of the caller. */
export function registerMessagingHandlers(server: RpcServer, { messaging }: HandlerDeps): void {
  // Without a messaging service no channel is registered, so the closures below can rely on having
  // one.
  if (!messaging) return
  const success = { success: true } as const
  registerHandlers(server, MESSAGING, {
    getMessagingConfig: (ctx) => messaging.getConfig(workspaceOf(ctx)),
    async updateMessagingConfig(ctx, config) {
      await messaging.updateConfig(workspaceOf(ctx), config)
      return success
    },
    testTelegramToken: (_ctx, token) => messaging.testTelegramToken(token),
    async saveTelegramToken(ctx, token) {
      await messaging.saveTelegramToken(workspaceOf(ctx), token)
      return success
    },
    async disconnectMessagingPlatform(ctx, platform) {
      await messaging.disconnectPlatform(workspaceOf(ctx), platform)
      return success
    },
    async forgetMessagingPlatform(ctx, platform) {
      await messaging.forgetPlatform(workspaceOf(ctx), platform)
      return success
    },
    getMessagingBindings: (ctx) => messaging.getBindings(workspaceOf(ctx)),
    generateMessagingPairingCode: (ctx, sessionId, platform) =>
      messaging.generatePairingCode(workspaceOf(ctx), sessionId, platform),
    unbindMessagingSession(ctx, sessionId, platform) {
      messaging.unbindSession(workspaceOf(ctx), sessionId, platform)
      return success
    },
    // Here success is what the service returns, not merely the absence of an error.
    unbindMessagingBinding: (ctx, bindingId) => ({
      success: messaging.unbindBinding(workspaceOf(ctx), bindingId),
    }),
    async startWhatsAppConnect(ctx) {
      await messaging.startWhatsAppConnect(workspaceOf(ctx))
      return success
    },
    submitWhatsAppPhone(ctx, phone) {
      messaging.submitWhatsAppPhone(workspaceOf(ctx), phone)
      return success
    },
  })
}

function workspaceOf({ workspaceId }: RequestContext): string {
  // An empty id is refused like a missing one, before the service is called.
  if (!workspaceId) throw new Error('Missing workspaceId')
  return workspaceId
}
