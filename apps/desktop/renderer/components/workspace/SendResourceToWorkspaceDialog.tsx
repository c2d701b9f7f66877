/*
 * Offers every workspace but the one the window shows, and sends the given resources from the
 * shown one to the chosen one. Choosing, waiting and closing are left to TargetDialog.
 */
import { useAtomValue } from 'jotai'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceAtom, workspacesAtom, type ResourcesToSend } from '@/atoms/window-state'
import { sendResources } from './send-resources'
import { TargetDialog } from './TargetDialog'

export interface SendResourceToWorkspaceDialogProps {
  resources: ResourcesToSend
  onClose: () => void
}

/** For sources, skills and automations, which can go to any other workspace. */
export function SendResourceToWorkspaceDialog({ resources, onClose }: SendResourceToWorkspaceDialogProps) {
  const { t } = useTranslation()
  const shown = useAtomValue(windowWorkspaceAtom)
  const targets = useAtomValue(workspacesAtom).filter(({ id }) => id !== shown?.id)
  // Without a shown workspace there is nothing to send from, so nothing is rendered. The hooks
  // stand above this return because React needs them to run in the same order on each render.
  if (!shown) return null
  return (
    <TargetDialog
      description={t('sendResources.description', { what: resources.label })}
      targets={targets}
      noTargets={t('sendResources.noTargets')}
      onSend={(target) => sendResources(resources, shown, target)}
      onClose={onClose}
    />
  )
}
