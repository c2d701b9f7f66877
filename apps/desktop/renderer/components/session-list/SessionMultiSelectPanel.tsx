/*
 * Shows how many sessions are selected and offers two commands for all of them: a menu of
 * statuses, and a button that archives or unarchives. It keeps no state, as the count, the common
 * values and the actions come from useSessionBatch.
 */
import { Button } from '@lumet/ui/controls/Button'
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
} from '@lumet/ui/controls/StyledDropdown'
import { Archive, ArchiveRestore, CircleDashed } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { MultiSelectPanel } from '@/components/entity-list/MultiSelectPanel'
import { StatusMenuItems } from './StatusMenuItems'
import { useSessionBatch } from './use-session-batch'

/** Stands in place of a chat while several sessions are selected. */
export function SessionMultiSelectPanel() {
  const { t } = useTranslation()
  // Without a commonStatusId no row of the status menu is marked. The button offers to unarchive
  // only if areAllArchived is true, so a mixed selection gets the archive text and icon.
  const { count, commonStatusId, setStatus, areAllArchived, toggleArchive } = useSessionBatch()
  return (
    <MultiSelectPanel kind="session" count={count}>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button variant="outline" type="button">
            <CircleDashed /> {t('multiSelect.changeStatus')}
          </Button>
        </DropdownMenuTrigger>
        <StyledDropdownMenuContent>
          <StatusMenuItems activeStatusId={commonStatusId} onSelect={setStatus} />
        </StyledDropdownMenuContent>
      </DropdownMenu>
      <Button variant="outline" type="button" onClick={() => void toggleArchive()}>
        {areAllArchived ? <ArchiveRestore /> : <Archive />}
        {t(areAllArchived ? 'sessionMenu.unarchive' : 'sessionMenu.archive')}
      </Button>
    </MultiSelectPanel>
  )
}
