/*
 * Shows the creation screen and handles the workspace it reports. The screen is closed first, then
 * a toast is shown if the workspace was not in the list, the list is refreshed, and the window
 * switches to the workspace and moves focus to the input.
 */
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { useStore } from 'jotai'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { workspacesAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { WorkspaceCreationScreen, type WorkspaceCreationScreenProps } from './WorkspaceCreationScreen'

type AddWorkspaceScreenProps = Omit<WorkspaceCreationScreenProps, 'onCreated'>

/** The window goes on to the workspace that was added. */
export function AddWorkspaceScreen({ onClose, ...props }: AddWorkspaceScreenProps) {
  const { t } = useTranslation()
  // The list is read from the store at the moment it is needed, so this component does not
  // rerender when the list changes.
  const store = useStore()
  const { onSelectWorkspace, onRefreshWorkspaces } = useAppShellContext()
  const open = async ({ id, name }: Workspace) => {
    onClose()
    // The folder may have been one of theirs.
    const isNew = !store.get(workspacesAtom).some((workspace) => workspace.id === id)
    if (isNew) toast.success(t('toast.createdWorkspace', { name }))
    // Must stay after the isNew lookup: a refreshed list could already hold the id, and the toast
    // would be skipped.
    onRefreshWorkspaces?.()
    await onSelectWorkspace(id)
    requestAnimationFrame(() => dispatchFocusInputEvent())
  }
  return (
    <WorkspaceCreationScreen onCreated={(workspace) => void open(workspace)} onClose={onClose} {...props} />
  )
}
