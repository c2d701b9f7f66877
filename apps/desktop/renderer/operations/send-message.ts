import { errorText } from '@lumet/core/error-text'
import type { ContentBadge } from '@lumet/core/text-elements'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { i18n } from '@lumet/shared/i18n/setup'
import { isConnectionLoss } from '@lumet/shared/protocol/connection-state'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import { findOpenPlan, getApprovalId } from '@lumet/shared/sessions/open-plan'
import type { Message, MessageRole, StoredAttachment } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { toast } from 'sonner'
import { NEW_SESSION_DRAFT_ID } from '@/atoms/page-cells'
import { updateSessionAtom } from '@/atoms/session-writes'
import { sessionAtomFamily } from '@/atoms/sessions'
import { windowWorkspaceAtom } from '@/atoms/window-state'
import { withContentOnce } from '@/lib/storage/drafts'
import { onPageEvent } from '@/lib/page-events'
import { getSessionTitle } from '@/lib/sessions/session-title'
import { readPlanApproval } from '@/lib/composer/plan-approval-message'
import { serverNow } from '@lumet/ui/lib/server-clock'
import { readLatest } from './draft-files'
import { callHomeServer, isAwayFrom } from './home-server'
import { findTextElements } from './message-badges'
import { watchServer } from './leave-server'
import { reachLeftServer } from './left-server'
import { describeReason } from './say-why-not'
import type { Root, Store } from './root'
import type { KeptMessage } from './session-drafts'
import { takeBackSent } from './take-back-sent'

/**
 * The one way by which a window sends a message. Shows it at once. If it can't be sent, the transcript says why, and the
 * message is in the composer again.
 */
export async function handleSendMessage(
  root: Root,
  sessionId: string,
  text: string,
  attachments: FileAttachment[] = [],
  skillSlugs?: string[],
  externalBadges: ContentBadge[] = [],
  /** A first message is kept with the chat that it was written in. */
  keptBefore?: KeptMessage,
): Promise<void> {
  const { drafts, sending, store } = root
  const plan = findOpenPlan(store.get(sessionAtomFamily(sessionId))?.messages ?? [])
  const typedBesidePlan = plan && readPlanApproval(i18n.t, text)
  const planId = typedBesidePlan === undefined ? undefined : plan?.id
  const id = planId && !typedBesidePlan ? getApprovalId(planId) : generateMessageId()
  const message: Message = {
    id,
    role: 'user',
    content: text,
    timestamp: serverNow(),
    ...(attachments.length > 0 && {
      attachments: attachments.map((file, i) => toPreview(file, `${id}-${i}`)),
    }),
    textElements: findTextElements(store, text, skillSlugs, externalBadges),
  }
  // It waits behind the running turn, if there is one.
  const isQueued = store.get(sessionAtomFamily(sessionId))?.isProcessing === true
  changeSession(store, sessionId, ({ messages }) => ({
    isProcessing: true,
    lastMessageAt: serverNow(),
    lastMessageRole: 'user',
    messages: [...messages, { ...message, isPending: true, ...(isQueued && { isQueued }) }],
  }))

  const home = store.get(windowWorkspaceAtom)
  const isHere = watchServer(root)
  const kept = keptBefore ?? drafts.keepWhileLeaving(sessionId, id, text, attachments)
  const stored = storeAttachments(root, home, sessionId, attachments)
  // In the order in which they were written, however long their files take.
  const earlier = sending.get(sessionId)
  const sent = deliver(root, sessionId, message, {
    home,
    stored,
    earlier,
    skillSlugs,
    planId,
  }).catch((error: unknown) => {
    const currentId = drafts.getCurrentId(sessionId)
    // Somebody else may have answered the plan first, whose turn goes on.
    const mayRun = isQueued || (planId !== undefined && !isConnectionLoss(error))
    // In the transcript it would be gone with the next refreshing. Its draft is kept.
    if (isHere())
      changeSession(store, currentId, ({ messages }) => ({
        messages: messages.filter((each) => each.id !== id),
        // The turn behind which it waited may go on, or have ended meanwhile.
        ...(!mayRun && { isProcessing: false }),
      }))
    const isDeleted = root.goneSessionIds.has(currentId)
    if (isDeleted || isAwayFrom(root, home)) {
      const where = isDeleted ? 'toast.chatDeletedElsewhereDraft' : 'toast.messageNotSentWhere'
      toast.error(i18n.t('toast.messageNotSent'), { description: i18n.t(where) })
      return drafts.add(NEW_SESSION_DRAFT_ID, text, attachments)
    }
    // The plan can be approved again, if it still waits.
    const returned = typedBesidePlan ?? text
    drafts.add(sessionId, returned, attachments)
    if (error instanceof GivenBack) return
    console.error('Failed to send message:', error)
    const reason = error instanceof Error ? error.message : 'Unknown error'
    const content = `Failed to send message: ${reason}`
    addPageMessage(store, currentId, 'error', content, { errorCanRetry: false })
    if (!isConnectionLoss(error)) return
    // The transcript is read anew once the line is back, and the user may be elsewhere since.
    const notice = sayWhereItStands(store.get(sessionAtomFamily(currentId)), error)
    const message = { id, text: returned, files: attachments }
    takeBackSent(root, sessionId, message, () => toast.dismiss(notice))
  })
  sending.set(sessionId, sent)
  await sent
  kept.end()
  for (const [key, last] of sending) if (last === sent) sending.delete(key)
}

function sayWhereItStands(session: Session | null, error: unknown): string | number {
  const reason = describeReason(error)
  const description = session ? `${getSessionTitle(session)} (${reason})` : reason
  return toast.error(i18n.t('toast.messageNotSent'), { description, duration: Infinity })
}

interface Delivery {
  home: Workspace | null
  stored: Promise<(SentAttachment | RefusedAttachment)[]>
  earlier?: Promise<void>
  skillSlugs?: string[]
  planId?: string
}

/** The user knows why: the transcript says already that the files are missing, or they stopped the session. */
class GivenBack extends Error {}

async function deliver(
  root: Root,
  sessionId: string,
  message: Message,
  { home, stored, earlier, skillSlugs, planId }: Delivery,
): Promise<void> {
  const { drafts, store } = root
  const results = await unlessStopped(root, sessionId, stored)
  const files = results.filter((each) => 'record' in each)
  const missing = results.filter((each) => 'reason' in each)
  const missingFiles = missing.map(({ attachment, reason }) => `${attachment.name} (${reason})`)
  if (missing.length > 0) {
    const names = missingFiles.join(', ')
    const content = i18n.t('chat.attachmentsNotSent', { total: missing.length, names })
    addPageMessage(store, drafts.getCurrentId(sessionId), 'warning', content, {}, message.id)
    if (files.length === 0) throw new GivenBack()
  }
  const records = files.map(({ record }) => record)
  if (records.length > 0) {
    changeSession(store, drafts.getCurrentId(sessionId), ({ messages }) => ({
      messages: messages.map((each) => (each.id === message.id ? { ...each, attachments: records } : each)),
    }))
  }
  if (earlier) await unlessStopped(root, sessionId, earlier)
  const { id: optimisticMessageId, textElements } = message
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  const options = {
    skillSlugs,
    textElements,
    optimisticMessageId,
    planId,
    timeZone,
    ...(missing.length > 0 && { missingFiles }),
  }
  await sendOverSwitches(root, home, [
    sessionId,
    message.content,
    files.map(toProcessedAttachment),
    records,
    options,
  ])
}

/** Also while the window goes to another server, or goes there and comes back. */
async function sendOverSwitches(
  root: Root,
  home: Workspace | null,
  message: Parameters<Root['api']['sendMessage']>,
): Promise<void> {
  let isStopped = false
  const stopListening = onStop(root, message[0], () => (isStopped = true))
  const send = async (): Promise<unknown> => {
    const { count } = root.workspaceSwitch
    try {
      return await callHomeServer(root, home, (api) => api.sendMessage(...message))
    } catch (error) {
      const isAway = isAwayFrom(root, home)
      // A window that was away for a moment has lost the answer with its connection.
      if (!isAway && root.workspaceSwitch.count === count) throw error
      // The stop was lost with it, too, and would not follow the message.
      if (isStopped) throw new GivenBack()
      return isAway ? reachLeftServer(root.api, home).sendMessage(...message) : send()
    }
  }
  await send().finally(stopListening)
}

/** What the server has not got when the user stops the session must not set its agent to work afterwards. */
function unlessStopped<Result>(root: Root, sessionId: string, work: Promise<Result>): Promise<Result> {
  let stopListening = () => {}
  const stopped = new Promise<never>((_, reject) => {
    stopListening = onStop(root, sessionId, () => reject(new GivenBack()))
  })
  return Promise.race<Result>([work, stopped]).finally(stopListening)
}

/** Gives back its undo. */
function onStop({ drafts }: Root, sessionId: string, callback: () => void): () => void {
  return onPageEvent('lumet:session-stopped', ({ sessionId: id }) => {
    if (drafts.getCurrentId(id) === drafts.getCurrentId(sessionId)) callback()
  })
}

/** What shows of a file while it is on its way to the server. */
function toPreview(file: FileAttachment, id: string): StoredAttachment {
  const { type, name, mimeType, size, path, base64, thumbnailBase64 } = file
  return {
    id,
    type: type === 'unknown' ? 'text' : type,
    name,
    mimeType,
    size,
    storedPath: path,
    thumbnailBase64: thumbnailBase64 ?? (type === 'image' ? base64 : undefined),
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

interface RefusedAttachment {
  attachment: FileAttachment
  reason: string
}

/** One that can't be stored doesn't keep the others from being sent. A copy that is stored twice harms nobody. */
async function storeAttachments(
  root: Root,
  home: Workspace | null,
  sessionId: string,
  attachments: FileAttachment[],
): Promise<(SentAttachment | RefusedAttachment)[]> {
  return Promise.all(
    attachments.map(async (_chosen, index) => {
      const attachment = await readLatest(root.api, attachments, index)
      try {
        const record = await callHomeServer(root, home, (api) =>
          api.storeAttachment(sessionId, withContentOnce(attachment)),
        )
        return { attachment, record }
      } catch (error) {
        // What is cut off comes back whole. The rest alone may be another question.
        if (isConnectionLoss(error) || isAwayFrom(root, home)) throw error
        console.warn(`Failed to store attachment ${attachment.name}:`, error)
        return { attachment, reason: errorText(error) }
      }
    }),
  )
}

/** The server has the file already. Only a picture goes into the message itself, as the server has made it smaller. */
function toProcessedAttachment({ attachment, record }: SentAttachment): FileAttachment {
  const { storedPath, markdownPath, pageCount, resizedBase64, mimeType } = record
  const { base64, text: _text, thumbnailBase64: _thumbnail, ...named } = attachment
  const sent = { ...named, storedPath, markdownPath, pageCount }
  // Smaller, it has another format too, and a model refuses one whose type doesn't match.
  if (resizedBase64) return { ...sent, base64: resizedBase64, mimeType }
  return attachment.mimeType.startsWith('image/') ? { ...sent, base64 } : sent
}

function addPageMessage(
  store: Store,
  sessionId: string,
  role: MessageRole,
  content: string,
  fields: Partial<Message> = {},
  beforeId?: string,
): void {
  const message: Message = { id: generateMessageId(), role, content, timestamp: serverNow(), ...fields }
  changeSession(store, sessionId, ({ messages }) => {
    const place = messages.findIndex(({ id }) => id === beforeId)
    return { messages: messages.toSpliced(place < 0 ? messages.length : place, 0, message) }
  })
}
