/*
 * Lets somebody in a chat answer a permission request of the agent. The checks narrow down from
 * the sender's rights to the one request that is meant, and each refusal is a text for the chat.
 * An answer that passes is noted, sent over the bridge, and its request removed whatever the
 * outcome.
 */
import type { ChannelBase } from '../base/channel-base'
import { isAuthorizedForSharedSession, isSharedSession, mayAllowTools } from '../base/shared-sessions'
import type { ChannelEnvelope } from '../envelope'
import type { PendingPermission } from '../permissions/pending-permissions'
import { permissionTitle, responseFor } from '../permissions/permission-texts'
import { errorLine, logChannel } from '../text/channel-log'
import { sanitizeLogText, sanitizeQuotedText } from '../text/sanitize-text'

type Decision = 'approve' | 'approve-always' | 'deny'

const LISTED_REQUESTS = 6

const DONE: Record<Decision, string> = {
  approve: 'Permission approved.',
  'approve-always': 'Permission approved always.',
  deny: 'Permission denied.',
}

const NOT_OFFERED: Record<Decision, string> = {
  approve: 'This permission request has no approvable option.',
  'approve-always': 'This permission request has no always-allow option.',
  deny: '',
}

/** In a session of one's own nobody else decides, though all of the group can read the question. */
function canAnswer(
  channel: ChannelBase,
  { senderId }: ChannelEnvelope,
  { target }: PendingPermission,
): boolean {
  // Whether the session is shared is judged by the request's own target, not by the message that
  // answers it.
  return isSharedSession(channel, target) || target.senderId === senderId
}

/**
 * An empty id matches every request the sender may answer. Requests of others are filtered out as
 * well, so naming one gives the same reply as an id that doesn't exist.
 */
function findRequests(
  channel: ChannelBase,
  envelope: ChannelEnvelope,
  requestId: string,
): PendingPermission[] {
  return channel.pendingPermissions
    .inChat(envelope)
    .filter((pending) => canAnswer(channel, envelope, pending))
    .filter((pending) => requestId === '' || pending.requestId === requestId)
}

/**
 * Shows six requests at most. Of eight pending ones two stay unlisted, yet they can still be
 * answered by id, since the search isn't limited.
 */
function describeChoice(decision: Decision, requests: PendingPermission[]): string {
  return [
    `Multiple permission requests are pending for this chat. Reply with /${decision} <request-id>.`,
    ...requests
      .slice(0, LISTED_REQUESTS)
      .map(
        ({ requestId, request }) => `- ${sanitizeQuotedText(requestId, 128)}: ${permissionTitle(request)}`,
      ),
  ].join('\n')
}

/** Answers the agent's question as somebody in the chat decided, and gives what to tell the chat. */
export async function answerPermission(
  channel: ChannelBase,
  envelope: ChannelEnvelope,
  args: string,
  decision: Decision,
): Promise<string> {
  if (!isAuthorizedForSharedSession(channel, envelope))
    return 'Only authorized members can answer permission requests in this shared session.'
  // Denying grants nothing, so it doesn't need the right to allow tools.
  if (decision !== 'deny' && !mayAllowTools(channel, envelope.senderId))
    return 'Only users listed in "allowedUsers" can allow this.'
  const wantedId = args.trim()
  const [pending, ...others] = findRequests(channel, envelope, wantedId)
  if (!pending)
    return wantedId
      ? 'No pending permission request with that id for this chat.'
      : 'No pending permission request for this chat.'
  // Without an id the command must not pick one of several by chance. The first is put back in
  // front, so the list keeps its order.
  if (others.length > 0) return describeChoice(decision, [pending, ...others])
  const turn = channel.activePrompts.get(pending.sessionId)
  // A bare "/approve" may be meant for an earlier request whose place this one has taken. Naming
  // the id shows which is meant, and a denial does no harm, so both skip this check.
  if (decision !== 'deny' && !wantedId && channel.pendingPermissions.isUnread(pending, turn))
    return 'This is another request than the one before. Read it, and answer once more.'
  const { requestId, request } = pending
  const response = responseFor(decision, request)
  if (!response) return NOT_OFFERED[decision]
  // Noted before the bridge is called, so the note is made even when the call fails.
  channel.pendingPermissions.noteAnswer(pending, turn)
  try {
    const isTaken = await channel.bridge.respondToPermission(requestId, response)
    return isTaken ? DONE[decision] : 'Permission request is no longer pending.'
  } catch (error) {
    logChannel(
      channel,
      `permission response failed for request ${sanitizeLogText(requestId, 128)}: ${errorLine(error)}`,
    )
    return 'Failed to answer the permission request.'
  } finally {
    // Also runs after a failure or when the bridge no longer takes the answer, so a second try
    // with the same id finds nothing pending here.
    channel.pendingPermissions.remove(requestId)
  }
}
