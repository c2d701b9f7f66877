/*
 * Builds the entries that act on the whole multi-selection of the session list at once.
 * BatchSessionMenu reads the selection through useSessionBatch and hands that same object to
 * MetadataItems, so both parts describe one state. The entries only choose their wording and icon
 * from it; the work is done by the functions of the batch. Menu parts come from useMenuComponents
 * rather than from an import, since SessionItem puts this body into two kinds of menu.
 */
import { useMenuComponents } from '@lumet/ui/controls/menu-components'
import { useAtomValue } from 'jotai'
import { Archive, ArchiveRestore, CircleDashed, Flag, FlagOff, Send, Tag, Trash2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { sessionStatusesAtom } from '@/atoms/page-cells'
import { hasRemoteWorkspacesAtom, windowWorkspaceIdAtom } from '@/atoms/window-state'
import { StatusIcon } from '@/components/icons/StatusIcon'
import { LabelMenuItems } from './LabelMenuItems'
import { findStatus } from './SessionStatusIcon'
import { StatusMenuItems } from './StatusMenuItems'
import { useAreLabelsShown } from './use-are-labels-shown'
import { useSessionBatch } from './use-session-batch'

/**
 * SessionItem sets the option for the context menu and leaves it out for the row's other menu, so
 * status, labels and flags appear in the latter alone.
 */
export interface BatchSessionMenuProps {
  /** Leaves out status, labels and flags. */
  hideMetadataActions?: boolean
}

/** The body of the menu for all selected sessions. */
export function BatchSessionMenu({ hideMetadataActions = false }: BatchSessionMenuProps) {
  const { t } = useTranslation()
  const { MenuItem, Separator } = useMenuComponents()
  const batch = useSessionBatch()
  // Without a remote workspace the entry for sending is left out rather than disabled.
  const hasRemoteWorkspaces = useAtomValue(hasRemoteWorkspacesAtom)
  return (
    <>
      <div className="px-2 py-1.5 text-xs text-muted-foreground">
        {t('multiSelect.selected.session', { count: batch.count })}
      </div>
      <Separator />
      {!hideMetadataActions && <MetadataItems batch={batch} />}
      <MenuItem onClick={() => void batch.toggleArchive()}>
        {batch.areAllArchived ? <ArchiveRestore /> : <Archive />}
        {t(batch.areAllArchived ? 'sessionMenu.unarchive' : 'sessionMenu.archive')}
      </MenuItem>
      {hasRemoteWorkspaces && (
        <MenuItem onClick={batch.send}>
          <Send /> {t('sessionMenu.sendToWorkspace')}
        </MenuItem>
      )}
      <Separator />
      <MenuItem variant="destructive" onClick={() => void batch.remove()}>
        <Trash2 /> {t('common.delete')}
      </MenuItem>
    </>
  )
}

/**
 * Kept apart so that its atoms are read only while these entries are shown. The type of the batch
 * is taken from the hook and follows it when the hook changes.
 */
function MetadataItems({ batch }: { batch: ReturnType<typeof useSessionBatch> }) {
  const { t } = useTranslation()
  const { MenuItem, Sub, SubTrigger, SubContent } = useMenuComponents()
  const statuses = useAtomValue(sessionStatusesAtom)
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const areLabelsShown = useAreLabelsShown()
  // Without a common status the trigger shows a dashed circle, and the submenu gets no active
  // status to mark. The flag entry offers to take flags off only when areAllFlagged holds;
  // otherwise it offers to set them.
  const { commonStatusId, areAllFlagged } = batch
  return (
    <>
      <Sub>
        <SubTrigger>
          {commonStatusId ? (
            <StatusIcon status={findStatus(statuses, commonStatusId)} workspaceId={workspaceId} />
          ) : (
            <CircleDashed />
          )}
          {t('sessionMenu.status')}
        </SubTrigger>
        <SubContent>
          <StatusMenuItems activeStatusId={commonStatusId} onSelect={batch.setStatus} />
        </SubContent>
      </Sub>
      {areLabelsShown && (
        <Sub>
          <SubTrigger>
            <Tag /> {t('sidebar.labels')}
          </SubTrigger>
          <SubContent>
            <LabelMenuItems appliedLabelIds={batch.commonLabelIds} onToggle={batch.toggleLabel} />
          </SubContent>
        </Sub>
      )}
      <MenuItem onClick={() => void batch.toggleFlags()}>
        {areAllFlagged ? <FlagOff /> : <Flag className="text-info-text" />}
        {t(areAllFlagged ? 'sessionMenu.unflagAll' : 'sessionMenu.flagAll')}
      </MenuItem>
    </>
  )
}
