import { useMenuComponents } from '@lumet/ui/controls/menu-components'
import { Archive, Flag, FlagOff, Trash2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useSessionBatch } from './use-session-batch'

/** The body of the menu for all selected sessions. */
export function BatchSessionMenu() {
  const { t } = useTranslation()
  const { MenuItem, Separator } = useMenuComponents()
  const { count, areAllFlagged, toggleFlags, archive, remove } = useSessionBatch()
  return (
    <>
      <div className="px-2 py-1.5 text-xs text-muted-foreground">
        {t('multiSelect.selected.session', { count })}
      </div>
      <Separator />
      <MenuItem onClick={toggleFlags}>
        {areAllFlagged ? <FlagOff /> : <Flag className="text-info-text" />}
        {t(areAllFlagged ? 'sessionMenu.unflagAll' : 'sessionMenu.flagAll')}
      </MenuItem>
      <MenuItem onClick={archive}>
        <Archive /> {t('sessionMenu.archive')}
      </MenuItem>
      <Separator />
      <MenuItem variant="destructive" onClick={() => void remove()}>
        <Trash2 /> {t('common.delete')}
      </MenuItem>
    </>
  )
}
