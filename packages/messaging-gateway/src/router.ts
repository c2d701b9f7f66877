/*
 * Takes a message that came in from a chat and hands it on: to the commands when the chat has no
 * binding, otherwise to the bound session. For a session it adds the quoted text, the readable
 * files and an id that tells which chat the message came from. When that delivery fails, the error
 * is logged and the chat is told, rather than the caller.
 */
import { errorText } from '@lumet/core/error-text'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { readFileAttachment } from '@lumet/shared/utils/read-file-attachment'
import type { StoredBinding } from './bindings/binding-store'
import { DELETED_NOTICE, type Commands } from './commands/commands'
import { idStartOf, type IncomingMessage, type MessagingAdapter } from './messaging-adapter'
import type { MessagingLogger } from './messaging-logger'
import type { MessagingSessions } from './messaging-sessions'

/** Brings what a chat writes into its session. */
export class Router {
  constructor(
    private readonly sessions: MessagingSessions,
    private readonly commands: Commands,
    private readonly workspaceId: string,
    private readonly log: MessagingLogger,
  ) {}

  async route(
    adapter: MessagingAdapter,
    message: IncomingMessage,
    binding: StoredBinding | undefined,
  ): Promise<void> {
    const { platform, channelId, messageId, timestamp } = message
    if (!binding) {
      const meta = { event: 'message_unbound', platform, channelId, messageId }
      this.log.info('routing inbound chat message to command handler', meta)
      return this.commands.handle(adapter, message)
    }
    const ids = { platform, channelId, sessionId: binding.sessionId, bindingId: binding.id }
    try {
      const files = resolveAttachments(message)
      this.log.info('routing inbound chat message to session', {
        event: 'message_routed',
        ...ids,
        attachmentCount: files?.length ?? 0,
      })
      // Another bot counts the messages of the same chat from one again.
      const id = idStartOf(message) + `${messageId}-${timestamp}`.replace(/[^\w-]/g, '_')
      // Awaited inside the try, so that a refused delivery reaches the catch. The id starts with
      // what idStartOf gives, by which the rendering code tells this chat's messages from others;
      // message "a.7" at time 5 ends it with "a_7-5". A timestamp of 0 is passed as undefined.
      await this.sessions.deliverMessage(
        binding.sessionId,
        withQuote(message),
        files,
        id,
        timestamp || undefined,
      )
    } catch (error) {
      this.log.error('failed to route inbound chat message', { event: 'message_route_failed', ...ids, error })
      // Looked up only after the failure, to tell a session that is gone from one that could not
      // take the message. If this notice can't be sent either, route rejects.
      const isThere = this.sessions.findSession(this.workspaceId, binding.sessionId) !== undefined
      const reason = errorText(error) || 'Unknown error'
      await adapter.sendText(
        channelId,
        isThere ? `Failed to send message to session: ${reason}` : DELETED_NOTICE,
      )
    }
  }
}

function withQuote({ text, referencedText }: IncomingMessage): string {
  // With the m flag, ^ matches at the start of each line, so "a" and "b" on two lines become "> a"
  // and "> b", then an empty line and the new text.
  return referencedText ? `${referencedText.replace(/^/gm, '> ')}\n\n${text}` : text
}

/** The files that were downloaded and can be read; nothing when there are none. */
function resolveAttachments({ attachments = [] }: IncomingMessage): FileAttachment[] | undefined {
  const files = attachments.flatMap(({ localPath, fileName }) => {
    const file = localPath && readFileAttachment(localPath)
    // A file without a local path, or one that yields nothing when read, is left out while the
    // message still goes. The name given in the chat wins over that of the local file.
    return file ? { ...file, name: fileName ?? file.name } : []
  })
  return files.length > 0 ? files : undefined
}
