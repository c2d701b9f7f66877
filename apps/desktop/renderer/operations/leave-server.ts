import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { i18n } from '@lumet/shared/i18n/setup'
import { toast } from 'sonner'
import { automationTestsAtom } from '@/atoms/automations'
import {
  automationSelection,
  sessionSelection,
  skillSelection,
  sourceSelection,
} from '@/atoms/entity-selection'
import { kbCitationsAtomFamily } from '@/atoms/kb-citations'
import { messagingDialogAtom } from '@/atoms/messaging'
import {
  cloudInstancesAtom,
  cloudInstancesLoadedAtom,
  selectedMonitoringInstanceAtom,
} from '@/atoms/monitoring'
import { forgetHeldSessionsAtom } from '@/atoms/session-messages'
import { isBetweenServersAtom, isOnWindowServer, serverVisitAtom, workspacesAtom } from '@/atoms/window-state'
import { createInitialState } from '@/lib/multi-select'
import type { Root } from './root'
import { sayWhyNot } from './say-why-not'

const notices = new Set<string | number>()

/** For a notice whose button acts on something of the server. */
export function dismissWhenLeaving(notice: string | number): void {
  notices.add(notice)
}

/** Says what was done. It can be taken back until the window is at another server. */
export function sayWithUndo(text: string, undo: () => void, description?: string): void {
  dismissWhenLeaving(toast(text, { description, action: { label: i18n.t('toast.undo'), onClick: undo } }))
}

/**
 * For a window that comes to another server, whose home may be a copy of the one before: what the page holds by an id
 * would be shown, changed or deleted as another thing. Panels and lists are drawn from nothing.
 */
export function leaveServer({ goneSessionIds, sending, store }: Root): void {
  store.set(serverVisitAtom, (visit) => visit + 1)
  store.set(forgetHeldSessionsAtom)
  goneSessionIds.clear()
  sending.clear()
  for (const { stateAtom } of [sessionSelection, sourceSelection, skillSelection, automationSelection])
    store.set(stateAtom, createInitialState())
  for (const chat of kbCitationsAtomFamily.getParams()) store.set(kbCitationsAtomFamily(chat), [])
  store.set(automationTestsAtom, {})
  store.set(messagingDialogAtom, { kind: 'closed' })
  store.set(cloudInstancesAtom, [])
  store.set(cloudInstancesLoadedAtom, undefined)
  store.set(selectedMonitoringInstanceAtom, null)
  notices.forEach((id) => toast.dismiss(id))
  notices.clear()
}

/** Nobody knows where one was that is removed. */
export function isOnServerOf({ store }: Root, left: Workspace | null, workspaceId: string): boolean {
  const workspace = store.get(workspacesAtom).find(({ id }) => id === workspaceId)
  return !!left && !!workspace && isOnWindowServer(left, workspace)
}

/** For what the user does to something that is shown, or goes on with after a wait. */
export function requireShownServer({ store }: Pick<Root, 'store'>, isHere = () => true): void {
  if (store.get(isBetweenServersAtom) || !isHere())
    throw new Error('The window is on its way to another server.')
}

/** For a setting of something that is shown. Where it can't be changed now, says so. */
export function canChangeSetting(root: Pick<Root, 'store'>): boolean {
  try {
    requireShownServer(root)
    return true
  } catch (error) {
    sayWhyNot(error, 'toast.settingNotSaved')
    return false
  }
}

/** Says whether the window has stayed at its server since. */
export function watchServer({ store }: Pick<Root, 'store'>): () => boolean {
  const visit = store.get(serverVisitAtom)
  return () => store.get(serverVisitAtom) === visit
}
