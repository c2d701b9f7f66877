/*
 * Builds the replies that tell a chat about its bot, its session and its commands. The two reports
 * on the session refuse those who aren't authorized in a shared one, while the help is open to
 * everybody. Session state comes from the router, and names and modes from the channel.
 */
import { basename } from 'node:path'
import type { ChannelBase } from '../base/channel-base'
import { shouldPrependChannelBoundaryPrompt } from '../base/identity'
import { isAuthorizedForSharedSession, isSharedSession } from '../base/shared-sessions'
import type { ChannelEnvelope } from '../envelope'
import { sanitizeQuotedText } from '../text/sanitize-text'

const REFUSAL = 'Only authorized members can view this shared session.'

/**
 * "active" means that the router has a session for this chat, not that a turn is running in it.
 */
function describeSession(channel: ChannelBase, envelope: ChannelEnvelope): string {
  return channel.router.getSession(envelope) ? 'active' : 'none'
}

function describeScope(channel: ChannelBase, envelope: ChannelEnvelope): string {
  // Comes before the group test, because a channel-wide session is shared in direct chats too.
  // With another scope, a direct chat gets no remark.
  if (channel.config.sessionScope === 'single') return ' (shared channel-wide)'
  if (!envelope.isGroup) return ''
  return isSharedSession(channel, envelope) ? ' (shared by this group)' : ' (private to you)'
}

/** Who the bot is here, and where it works; never the folder's whole path. */
export function describeWho(channel: ChannelBase, envelope: ChannelEnvelope): string {
  if (!isAuthorizedForSharedSession(channel, envelope)) return REFUSAL
  const { name, config, identity, memoryScope } = channel
  // The lines on identity and memory appear only if the config calls for the boundary prompt. Both
  // values go through the sanitizer, which keeps quotes in a name out of the report. Of a folder
  // such as /home/ann/shop only "shop" is shown.
  return [
    `Channel: ${name}`,
    ...(shouldPrependChannelBoundaryPrompt(config)
      ? [
          `Identity: ${sanitizeQuotedText(identity.displayName, 128)}`,
          `Memory: ${sanitizeQuotedText(memoryScope.namespace, 128)}`,
        ]
      : []),
    `Workspace: ${basename(config.cwd)}`,
    `Session: ${describeSession(channel, envelope)}${describeScope(channel, envelope)}`,
  ].join('\n')
}

export function describeStatus(channel: ChannelBase, envelope: ChannelEnvelope): string {
  if (!isAuthorizedForSharedSession(channel, envelope)) return REFUSAL
  const { name, config, identity, memoryScope } = channel
  // Differs from the other report in its details: the identity's id instead of its display name,
  // the memory's mode instead of its namespace, and no remark on who shares the session.
  return [
    `Session: ${describeSession(channel, envelope)}`,
    `Access: ${config.senderPolicy}`,
    `Channel: ${name}`,
    ...(shouldPrependChannelBoundaryPrompt(config)
      ? [`Identity: ${sanitizeQuotedText(identity.id, 128)}`, `Memory: ${memoryScope.mode}`]
      : []),
  ].join('\n')
}

/** These have a line of their own in the help, or none. */
const EXPLAINED = new Set([
  ...['help', 'clear', 'reset', 'new', 'who', 'status', 'approve', 'approve-always', 'deny'],
  ...['remember-channel', 'channel-memory', 'forget-channel'],
])

export function describeHelp(channel: ChannelBase, envelope: ChannelEnvelope): string {
  const sessionId = channel.router.getSession(envelope)
  // The agent's commands can depend on the session. Without one, the bridge's general list has to
  // do.
  const agentCommands = sessionId
    ? channel.getDadudCommandsForSession(sessionId)
    : channel.bridge.availableCommands
  // Joins fixed lines, the channel's registered commands and those of the agent. A registered name
  // missing from EXPLAINED appears bare, as "/loop" does, in the order of registration; one that
  // gets a line of its own here must be added there, or it is listed twice. The agent's heading is
  // left out when it has no commands.
  return [
    'Commands:',
    '/help — Show this help',
    isSharedSession(channel, envelope)
      ? '/clear confirm — Clear the shared session (aliases: /reset, /new)'
      : '/clear — Clear your session (aliases: /reset, /new)',
    '/who — Show current session & workspace',
    '/status — Show session info',
    '/approve [request-id] — Approve a pending permission request',
    '/approve-always [request-id] — Always approve a pending permission request',
    '/deny [request-id] — Deny a pending permission request',
    ...[...channel.commands.keys()].filter((name) => !EXPLAINED.has(name)).map((name) => `/${name}`),
    ...(agentCommands.length > 0
      ? [
          '',
          'Dadud commands (forwarded to Orvan Code):',
          ...agentCommands.map(({ name, description }) => `/${name} — ${description}`),
        ]
      : []),
    '',
    'Send any text to chat with the agent.',
  ].join('\n')
}
