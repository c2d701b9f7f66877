import { textElementsToContentBadges } from '@lumet/core/text-elements'
import { withoutTags } from '@lumet/core/without-tags'
import type { TitleOptions } from '@lumet/shared/dadud/core/agent-types'
import { selectSpreadMessages, truncateTitle } from '@lumet/shared/dadud/core/title-text'
import { getUserLanguage } from '@lumet/shared/i18n/user-language'
import { removeAllMentions } from '@lumet/shared/mentions/bracket-mentions'
import type { RefreshTitleResult } from '@lumet/shared/protocol/session-requests'
import { pushEvents } from '../event-push'
import { findLastAnswer } from '../last-answer'
import type { ManagedSession, SentMessage } from '../managed-session'
import type { SessionContext } from '../session-context'
import { persistNow } from '../session-persistence'

/** What the app put before the user's words, when they were said on the page of a source, say. */
const removeEditRequest = (text: string) => text.replace(/<edit_request>[^]*?<\/edit_request>/g, '').trim()

/** Markup and mentions say nothing about the topic. */
export function sanitizeForTitle(text: string): string {
  return removeAllMentions(withoutTags(removeEditRequest(text)))
    .replace(/\s+/g, ' ')
    .trim()
}

/** The message's mentions by their names, as far as they have one. */
function nameMentions({ message, options }: SentMessage): string {
  const badges = textElementsToContentBadges(message, options?.textElements) ?? []
  return badges.reduce(
    (text, { rawText, label }) => (rawText && label ? text.replace(rawText, () => label) : text),
    // The whole request is one label, too.
    removeEditRequest(message),
  )
}

async function storeTitle(context: SessionContext, managed: ManagedSession, title: string): Promise<void> {
  managed.name = title
  // Whoever reads the session anew on the event finds the title there.
  await persistNow(context, managed)
  // The user has named the session meanwhile.
  if (managed.name !== title) return
  pushEvents(context, managed, { type: 'title_generated', title })
  void context.operations.syncExternalBackendTitleIfSupported(managed, title)
}

/** A new session is named after its first message, and soon after by the model. */
export async function setInitialTitle(
  context: SessionContext,
  managed: ManagedSession,
  entry: SentMessage,
): Promise<void> {
  const visible = managed.messages.filter(({ role, isHidden }) => role === 'user' && !isHidden)
  if (visible.length !== 1 || managed.name || entry.options?.hidden) return
  const message = nameMentions(entry)
  const title = truncateTitle(sanitizeForTitle(message))
  await storeTitle(context, managed, title)
  void generateTitle(context, managed, message, title)
}

async function generateTitle(
  context: SessionContext,
  managed: ManagedSession,
  message: string,
  initialTitle: string,
): Promise<void> {
  try {
    const agent = await context.operations.getOrCreateDadud(managed)
    const title = await agent.generateTitle(message, getTitleOptions())
    if (!title) return context.log.warn(`Title generation returned null for session ${managed.id}`)
    // The user may have named the session in the meantime.
    if (managed.name === initialTitle && !managed.isDeleted) await storeTitle(context, managed, title)
  } catch (error) {
    context.log.error(`Failed to generate title for session ${managed.id}:`, error)
  }
}

const getTitleOptions = (): TitleOptions => ({ language: getUserLanguage() })

/** A new title on request, from all that was said so far. Never fails. */
export async function refreshTitle(context: SessionContext, sessionId: string): Promise<RefreshTitleResult> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return { success: false, error: 'Session not found' }
  try {
    await context.operations.ensureMessagesLoaded(managed)
  } catch (error) {
    return { success: false, error: (error as Error).message }
  }
  const said = managed.messages.filter(({ role, isHidden }) => role === 'user' && !isHidden)
  const messages = selectSpreadMessages(said.map(({ content }) => removeEditRequest(content)))
  if (messages.length === 0) return { success: false, error: 'No user messages to generate title from' }
  const lastAnswer = findLastAnswer(managed.messages)

  managed.isAsyncOperationOngoing = true
  pushEvents(
    context,
    managed,
    { type: 'async_operation', isOngoing: true },
    { type: 'title_regenerating', isRegenerating: true },
  )
  try {
    const agent = await context.operations.getOrCreateDadud(managed)
    const title = await agent.regenerateTitle(messages, lastAnswer?.content ?? '', getTitleOptions())
    if (!title) throw new Error('Failed to generate title')
    await storeTitle(context, managed, title)
    return { success: true, title }
  } catch (error) {
    context.log.error(`Failed to refresh title for session ${sessionId}:`, error)
    pushEvents(context, managed, { type: 'title_regenerating', isRegenerating: false })
    return { success: false, error: (error as Error).message }
  } finally {
    managed.isAsyncOperationOngoing = false
    pushEvents(context, managed, { type: 'async_operation', isOngoing: false })
  }
}
