import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { dispatchFocusInputEvent } from '@/lib/focus-input-events'
import { WorkspaceCreationScreen, type WorkspaceCreationScreenProps } from './WorkspaceCreationScreen'

type AddWorkspaceScreenProps = Omit<WorkspaceCreationScreenProps, 'onCreated'>

/** The window goes on to the workspace that was added. */
export function AddWorkspaceScreen({ onClose, ...props }: AddWorkspaceScreenProps) {
  const { t } = useTranslation()
  const { onSelectWorkspace, onRefreshWorkspaces } = useAppShellContext()
  const open = async ({ id, name }: Workspace) => {
    onClose()
    toast.success(t('toast.createdWorkspace', { name }))
    onRefreshWorkspaces?.()
    await onSelectWorkspace(id)
    requestAnimationFrame(() => dispatchFocusInputEvent())
  }
  return (
    <WorkspaceCreationScreen onCreated={(workspace) => void open(workspace)} onClose={onClose} {...props} />
  )
}
