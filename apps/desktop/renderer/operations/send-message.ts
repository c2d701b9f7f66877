import { contentBadgesToTextElements, type ContentBadge } from '@lumet/core/text-elements'
import { extractBadges } from '@lumet/shared/mentions/mention-badges'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message, MessageRole, StoredAttachment } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { skillsAtom, sourcesAtom } from '@/atoms/page-cells'
import { updateSessionAtom } from '@/atoms/session-writes'
import { sessionAtomFamily } from '@/atoms/sessions'
import { windowWorkspaceAtom } from '@/atoms/window-state'
import { extractCommandBadges } from '@/lib/slash-command-badges'
import { callOverCuts } from './call-over-cuts'
import type { Root, Store } from './root'

/**
 * The one way by which a window sends a message. Shows it at once. If it can't be sent, the transcript says why, and the
 * message is in the composer again.
 */
export async function sendMessage(
  root: Root,
  sessionId: string,
  text: string,
  attachments: FileAttachment[] = [],
  skillSlugs?: string[],
  externalBadges: ContentBadge[] = [],
): Promise<void> {
  const { api, store } = root
  const stored = await storeAttachments(root, sessionId, attachments)
  if (attachments.length > 0 && stored.length === 0) return root.drafts.add(sessionId, text, attachments)

  const badges = findBadges(store, text, skillSlugs, externalBadges)
  const message: Message = {
    id: generateMessageId(),
    role: 'user',
    content: text,
    timestamp: Date.now(),
    ...(stored.length > 0 && { attachments: stored.map(({ record }) => record) }),
    textElements: contentBadgesToTextElements(text, badges),
  }
  const { id: optimisticMessageId, textElements } = message
  // It waits behind the running turn, if there is one.
  const isQueued = store.get(sessionAtomFamily(sessionId))?.isProcessing === true
  changeSession(store, sessionId, ({ messages }) => ({
    isProcessing: true,
    lastMessageAt: Date.now(),
    lastMessageRole: 'user',
    messages: [...messages, { ...message, isPending: true, ...(isQueued && { isQueued }) }],
  }))

  try {
    await callOverCuts(api, () =>
      api.sendMessage(
        sessionId,
        text,
        stored.map(toProcessedAttachment),
        stored.map(({ record }) => record),
        { skillSlugs, textElements, optimisticMessageId },
      ),
    )
  } catch (error) {
    console.error('Failed to send message:', error)
    const reason = error instanceof Error ? error.message : 'Unknown error'
    // In the transcript it would be gone with the next refreshing. Its draft is kept.
    changeSession(store, sessionId, ({ messages }) => ({
      messages: messages.filter(({ id }) => id !== optimisticMessageId),
      // The turn behind which it waited may go on, or have ended meanwhile.
      ...(!isQueued && { isProcessing: false }),
    }))
    addPageMessage(store, sessionId, 'error', `Failed to send message: ${reason}`, { errorCanRetry: false })
    root.drafts.add(sessionId, text, attachments)
  }
}

function changeSession(
  store: Store,
  sessionId: string,
  change: (session: Session) => Partial<Session>,
): void {
  store.set(updateSessionAtom, sessionId, (session) => session && { ...session, ...change(session) })
}

interface SentAttachment {
  attachment: FileAttachment
  record: StoredAttachment
}

/** One that can't be stored doesn't keep the others from being sent. */
async function storeAttachments(
  { api, store }: Root,
  sessionId: string,
  attachments: FileAttachment[],
): Promise<SentAttachment[]> {
  const failedNames: string[] = []
  const sent = await Promise.all(
    attachments.map(async (attachment) => {
      try {
        return { attachment, record: await api.storeAttachment(sessionId, attachment) }
      } catch (error) {
        console.warn(`Failed to store attachment ${attachment.name}:`, error)
        failedNames.push(attachment.name)
        return null
      }
    }),
  )
  if (failedNames.length > 0) {
    const notice = `attachment(s) could not be stored and will not be sent: ${failedNames.join(', ')}`
    addPageMessage(store, sessionId, 'warning', `⚠️ ${failedNames.length} ${notice}`)
  }
  return sent.filter((each) => each !== null)
}

/** A picture that was made smaller has another format too, and a model refuses one whose type doesn't match. */
function toProcessedAttachment({ attachment, record }: SentAttachment): FileAttachment {
  const { storedPath, markdownPath, resizedBase64, mimeType } = record
  return {
    ...attachment,
    storedPath,
    markdownPath,
    ...(resizedBase64 && { base64: resizedBase64, mimeType }),
  } as FileAttachment
}

function addPageMessage(
  store: Store,
  sessionId: string,
  role: MessageRole,
  content: string,
  fields: Partial<Message> = {},
): void {
  const message: Message = { id: generateMessageId(), role, content, timestamp: Date.now(), ...fields }
  changeSession(store, sessionId, ({ messages }) => ({ messages: [...messages, message] }))
}

function findBadges(
  store: Store,
  text: string,
  skillSlugs: string[] | undefined,
  externalBadges: ContentBadge[],
): ContentBadge[] {
  const slug = store.get(windowWorkspaceAtom)?.slug
  const skills = skillsForBadgeExtraction(store.get(skillsAtom), skillSlugs)
  const mentions = slug ? extractBadges(text, skills, store.get(sourcesAtom), slug) : []
  return [...extractCommandBadges(text), ...externalBadges, ...mentions, ...findPlanBadge(text)]
}

/** A skill that was asked for gets its badge even while the list lacks it. */
function skillsForBadgeExtraction(skills: LoadedSkill[], skillSlugs: string[] = []): LoadedSkill[] {
  const known = new Set(skills.map(({ slug }) => slug))
  const added = [...new Set(skillSlugs)].filter((slug) => !known.has(slug))
  return [
    ...skills,
    ...added.map((slug): LoadedSkill => {
      const metadata = { name: slug, description: '' }
      return { slug, metadata, content: '', path: '', source: 'provider' }
    }),
  ]
}

/** The message with which the composer lets an accepted plan run shows the plan as a file. */
function findPlanBadge(text: string): ContentBadge[] {
  const match = /^(Read the plan at )(.+?) and execute it\.?$/i.exec(text)
  if (!match) return []
  const [, start, path] = match as unknown as [string, string, string]
  return [
    {
      type: 'file',
      label: path.split('/').at(-1) || 'plan.md',
      rawText: path,
      filePath: path,
      start: start.length,
      end: start.length + path.length,
    },
  ]
}
