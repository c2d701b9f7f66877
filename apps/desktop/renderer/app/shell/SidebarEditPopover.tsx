/*
 * Shows the edit popover for one edit key, filled from the configuration for the current workspace
 * folder.
 */
import { useAtomValue } from 'jotai'
import { useTranslation } from 'react-i18next'
import { workspaceFolderAtom } from '@/atoms/window-state'
import { EditPopover } from '@/components/edit-popover/EditPopover'
import { getEditConfig, type EditContextKey } from '@/components/edit-popover/edit-configs'

export interface SidebarEditPopoverProps {
  edit: EditContextKey
  onClose: () => void
}

/** Beside the entry from whose menu it was opened. */
export default function SidebarEditPopover({ edit, onClose }: SidebarEditPopoverProps) {
  const { t } = useTranslation()
  const folder = useAtomValue(workspaceFolderAtom)
  // The configuration needs the folder, so nothing appears until there is one.
  if (!folder) return null
  // Open for as long as it is mounted; onClose asks the owner to remove it. The trigger is an
  // unseen span over the nearest positioned ancestor, there only as an anchor, and it lets clicks
  // through to what lies below. A key starting with "add-" counts as an addition.
  return (
    <EditPopover
      open
      side="right"
      align="start"
      trigger={<span className="pointer-events-none absolute inset-0" />}
      onOpenChange={(isOpen) => !isOpen && onClose()}
      {...getEditConfig(edit, folder, t)}
      isAddition={edit.startsWith('add-')}
    />
  )
}
