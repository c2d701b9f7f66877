import { useMenuComponents } from '@lumet/ui/controls/menu-components'
import { AppWindow, FolderOpen, Send, Trash2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { openInNewWindow } from '@/components/ui/HeaderMenu'
import { getFileManagerName } from '@/lib/file-manager-name'
import { revealPath } from '@/operations/reveal-path'

export interface EntityMenuProps {
  /** Of its page. */
  route: string
  /** What the file manager shows; without one, it can't. */
  path?: string
  onSend?: () => void
  onDelete?: () => void
  deleteLabel: string
}

/** The body of the menu of a source or a skill, in its list and on its page. */
export function EntityMenu({ route, path, onSend, onDelete, deleteLabel }: EntityMenuProps) {
  const { t } = useTranslation()
  const { MenuItem, Separator } = useMenuComponents()
  return (
    <>
      <MenuItem onClick={() => void openInNewWindow(route)}>
        <AppWindow /> {t('sidebarMenu.openInNewWindow')}
      </MenuItem>
      <MenuItem disabled={!path} onClick={() => path && void revealPath(path)}>
        <FolderOpen /> {t('sessionMenu.showInFileManager', { fileManager: getFileManagerName() })}
      </MenuItem>
      {onSend && (
        <MenuItem onClick={onSend}>
          <Send /> {t('sessionMenu.sendToWorkspace')}
        </MenuItem>
      )}
      {onDelete && (
        <>
          <Separator />
          <MenuItem variant="destructive" onClick={onDelete}>
            <Trash2 /> {deleteLabel}
          </MenuItem>
        </>
      )}
    </>
  )
}
