import type { MessagingLogger } from '@lumet/messaging-gateway/messaging-logger'
import { MessagingRegistry } from '@lumet/messaging-gateway/registry/messaging-registry'
import { getWorkspacePath, isManagedWorkspacePath } from '@lumet/shared/config/workspaces/workspace-paths'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { getCredentialManager } from '@lumet/shared/credentials/credential-manager'
import type { EventSink } from '@lumet/shared/protocol/rpc-contracts'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { PlatformServices } from '../runtime/platform-services'
import type { SessionContext } from '../sessions/session-context'
import { createChatSessions } from './chat-sessions'

const WHATSAPP_WORKER = fileURLToPath(new URL('./whatsapp-worker.mjs', import.meta.url))

/** The messaging of all workspaces that live on this server. Nothing connects before `initializeWorkspaces`. */
export function createMessaging(
  context: SessionContext,
  platform: PlatformServices,
  push: EventSink,
  logger?: MessagingLogger,
): MessagingRegistry {
  return new MessagingRegistry({
    sessions: createChatSessions(context, platform),
    credentials: getCredentialManager(),
    getMessagingDir: (workspaceId) => join(getWorkspacePath(workspaceId), 'messaging'),
    getLegacyMessagingDir(workspaceId) {
      const root = getWorkspaceByNameOrId(workspaceId)?.rootPath
      // Any other folder may come from elsewhere, with chats that nobody here has paired.
      return root && isManagedWorkspacePath(root) ? join(root, 'messaging') : undefined
    },
    logger,
    whatsapp: { workerEntry: WHATSAPP_WORKER, pairingMode: 'qr' },
    // For a Bot API server of one's own.
    telegramApiRoot: process.env.LUMET_TELEGRAM_API_ROOT || undefined,
    push,
  })
}
