/*
 * Asks a chat for permissions and for the approval of plans by buttons, and takes those buttons
 * away once the question no longer stands. Where buttons can't be used, or a request doesn't fit
 * in a message, the chat gets a text that points to the desktop app. The message ids of permission
 * requests are kept in the chat's state, those of plans with the plan tokens; closing and
 * withdrawing find their messages by them, so they are noted right after sending.
 */
import { cutText } from '@lumet/core/cut-text'
import { errorText } from '@lumet/core/error-text'
import { showHidden } from '@lumet/core/show-hidden'
import { formatToolInput, type PermissionRequest } from '@lumet/shared/dadud/permission-request'
import type { EventOf } from '@lumet/shared/protocol/session-events'
import type { PlanTokens } from '../plans/plan-tokens'
import type { Chat } from './chat-state'
import { sendText } from './sending'
import { firstLines, formatPermissionText } from './texts'

const PLAN_INLINE_LIMIT = 3500
/**
 * Counts only once a plan is over the limit above: one of 40 short lines with 2000 characters is
 * still shown whole, one of 4000 characters is cut to 15 lines.
 */
const PLAN_PREVIEW_LINES = 15

/** These need more than a yes or no. */
function isAnsweredInAppOnly({ type }: PermissionRequest): boolean {
  return type === 'ask_user_question' || type === 'admin_approval'
}

export async function showPermissionRequest(chat: Chat, request: PermissionRequest): Promise<void> {
  const { adapter, binding, state } = chat
  const { requestId, description, change } = request
  const { platform, channelId, config } = binding
  const { maxMessageLength, inlineButtons } = adapter.capabilities
  const whole = formatPermissionText(request)
  // Nobody agrees to what they can't see whole. What is written into a file is often longer than a message.
  const attached = whole.length > maxMessageLength ? change : undefined
  const text = attached ? formatPermissionText({ ...request, change: undefined }) : whole
  // With a maximum of 1000, a request of 1400 characters that has 300 without its change fits, and
  // the change goes as a file. One that still has 1100 without it, or has no change to take out,
  // is left to the app.
  const fits = text.length <= maxMessageLength
  const hasButtons = config.approvalChannel === 'chat' && inlineButtons
  if (!hasButtons || !fits || isAnsweredInAppOnly(request)) {
    const [title, verb] =
      request.type === 'ask_user_question'
        ? ['❓ The agent has a question', 'Answer it']
        : ['⏸ Permission required', platform === 'whatsapp' ? 'Approve it' : 'Approve']
    // Nothing is put into the state's questions here, so closing the request later has no buttons
    // to look for.
    return sendText(chat, `${title}: ${description}\n${verb} in the desktop app to continue.`)
  }
  if (attached) {
    // The file goes first: if it fails, the error leaves the function before any button is there
    // to press.
    await adapter.sendFile(channelId, Buffer.from(showHidden(formatToolInput(attached))), 'change.txt')
  }
  const { messageId } = await adapter.sendButtons(channelId, text, [
    { id: `perm:allow:${requestId}`, label: '✅ Allow' },
    { id: `perm:deny:${requestId}`, label: '❌ Deny' },
  ])
  // The id is known only after sending, and closeRequests needs it to find the message whose
  // buttons it clears.
  state.questions.set(requestId, messageId)
}

/** Takes the buttons off a request that was answered, wherever that was, or off all when their turn has ended. */
export async function closeRequests({ adapter, binding, state }: Chat, answeredId?: string): Promise<void> {
  for (const [requestId, messageId] of state.questions) {
    if (answeredId !== undefined && requestId !== answeredId) continue
    // Leaves the map before the call, so a message whose buttons could not be cleared is not tried
    // again by a later close. Deleting the current entry doesn't disturb the loop over a Map.
    state.questions.delete(requestId)
    await adapter.clearButtons?.(binding.channelId, messageId)
  }
}

export async function showPlan(
  chat: Chat,
  { id = '', planPath = '', content = '' }: EventOf<'plan_submitted'>['message'],
  tokens: PlanTokens,
  freesAgent = false,
): Promise<void> {
  const { adapter, binding } = chat
  const { channelId } = binding
  if (!adapter.capabilities.inlineButtons) {
    return sendText(chat, '📝 A plan is ready for review. Open the desktop app to inspect and approve it.')
  }
  const isLong = content.length > PLAN_INLINE_LIMIT
  // Issued before sending, since the button ids carry the token; the message id can be added to it
  // only afterwards.
  const token = tokens.issue(binding.id, id, planPath)
  try {
    const plan = isLong ? previewPlan(content) : content || NO_CONTENT
    const text = ['📝 *Plan ready for review*', plan, ...(freesAgent ? [FREES_AGENT] : [])]
    const { messageId } = await adapter.sendButtons(channelId, text.join('\n\n'), [
      { id: `plan:accept:${token}`, label: '✅ Accept plan' },
      { id: `plan:compact:${token}`, label: '♻️ Accept & compact' },
    ])
    tokens.noteMessage(token, messageId)
    // A failure here also ends in the catch below, although the buttons are already shown and
    // noted by then.
    if (isLong) await adapter.sendFile(channelId, Buffer.from(content), 'plan.md', 'Full plan')
  } catch (error) {
    // Its first lines may stand there already, and nobody accepts what they can't read whole.
    await withdrawPlan(chat, tokens)
    const reason = errorText(error) || 'unknown error'
    const text = `📝 A plan is ready for review (couldn't render inline: ${reason}). Open the desktop app to approve it.`
    await sendText(chat, text)
  }
}

/** The session went on, here or elsewhere: what was agreed to now would be something else. */
export async function withdrawPlan({ adapter, binding }: Chat, tokens: PlanTokens): Promise<void> {
  const messageId = tokens.withdraw(binding.id)
  if (messageId !== undefined) await adapter.clearButtons?.(binding.channelId, messageId)
}

const FREES_AGENT = '⚠️ Once you accept it, the agent does everything without asking.'

const NO_CONTENT = 'Open the desktop app to see the plan, or use the buttons below to accept.'

function previewPlan(content: string): string {
  // Both limits apply, lines first: 15 very long lines are still cut to 3500 characters.
  const preview = cutText(firstLines(content, PLAN_PREVIEW_LINES), PLAN_INLINE_LIMIT)
  return `${preview}\n\n…full plan attached below.`
}
