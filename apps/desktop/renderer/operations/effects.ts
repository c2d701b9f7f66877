/*
 * Carries out the effects that follow from a session's events: requests are queued or ended,
 * permission modes applied, withdrawn messages given back and refused folders reported. Effects
 * start in list order, but none is awaited, so a slow one may end after later ones have begun.
 */
import { i18n } from '@lumet/shared/i18n/setup'
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import type { StoredAttachment } from '@lumet/shared/sessions/message-types'
import { nameTool } from '@lumet/ui/chat/describe-activity'
import { toast } from 'sonner'
import { sessionAtomFamily } from '@/atoms/sessions'
import { pendingCredentialsAtom, pendingPermissionsAtom } from '@/atoms/window-state'
import type { Effect } from '@/event-processor/effects'
import { showSessionNotification } from './notifications'
import { endRequest, queueRequest } from './pending-requests'
import { applyPermissionModeState, reconcilePermissionModeState } from './permission-modes'
import type { Root } from './root'

export function handleEffects(root: Root, sessionId: string, effects: Effect[]): void {
  for (const effect of effects) runEffect(root, sessionId, effect)
}

function runEffect(root: Root, sessionId: string, effect: Effect): void {
  const { store } = root
  switch (effect.type) {
    case 'permission_request': {
      // Without a truthy answer from the queue there is no notification either.
      if (!queueRequest(store, pendingPermissionsAtom, sessionId, effect.request)) return
      const session = store.get(sessionAtomFamily(sessionId))
      // A hidden or unknown session gets no notification, though its request stays queued.
      if (session && !session.hidden) showSessionNotification(root, session, describeRequest(effect.request))
      return
    }
    case 'permission_answered':
      return endRequest(root, sessionId, effect.requestId)
    case 'credential_request':
      return void queueRequest(store, pendingCredentialsAtom, sessionId, effect.request)
    case 'permission_mode_changed':
      // The session is the one that the effect names, not the one passed in.
      applyPermissionModeState(root, effect.sessionId, effect)
      // An older server leaves out which of two changes came last.
      if (effect.modeVersion === undefined) void reconcilePermissionModeState(root, effect.sessionId)
      return
    case 'restore_input':
      return void giveBack(root, sessionId, effect.text, effect.attachments)
    case 'folder_refused':
      toast.error(i18n.t('toast.folderRefused'), { description: effect.reason })
  }
}

/** What was withdrawn stands in the composer again. Its files are those that the server has stored. */
async function giveBack(
  { api, drafts }: Root,
  sessionId: string,
  text: string,
  stored: StoredAttachment[],
): Promise<void> {
  // The text goes in before any file is read, so a slow or failed read can't hold it back.
  drafts.add(sessionId, text)
  // Nobody else keeps it for long.
  void drafts.flush()
  const read = await Promise.all(
    stored.map(async ({ name, storedPath }) => {
      // A failed read counts as a missing file. If the second of three fails, the first and third
      // are still added, in that order.
      const attachment = await api.readFileAttachment(storedPath).catch(() => null)
      // The path may be another machine's.
      return attachment ? [{ ...attachment, name, path: name }] : []
    }),
  )
  // The empty text adds files only, as the text is already there.
  drafts.add(sessionId, '', read.flat())
}

function describeRequest({ type, toolName, sourceName, appName }: PermissionRequest): string {
  // Questions are told apart first, since their notification names no tool.
  if (type === 'ask_user_question') return i18n.t('notification.question')
  return type === 'admin_approval'
    ? i18n.t('notification.adminApproval', { name: appName ?? toolName })
    : i18n.t('notification.permission', { name: nameTool(toolName, sourceName) })
}
