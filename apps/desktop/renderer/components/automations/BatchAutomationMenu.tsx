/*
 * Switches or deletes several automations at once. The selected ids are matched against the listed
 * automations, and both commands work on the matches.
 */
import { useMenuComponents } from '@lumet/ui/controls/menu-components'
import { useAtomValue, useSetAtom } from 'jotai'
import { Power, PowerOff, Trash2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { automationsAtom } from '@/atoms/automations'
import { automationSelection } from '@/atoms/entity-selection'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { clearMultiSelect } from '@/lib/multi-select'

/** The body of the menu of several selected automations. */
export function BatchAutomationMenu() {
  const { t } = useTranslation()
  const { MenuItem, Separator } = useMenuComponents()
  const { automations } = useAppShellContext()
  const listed = useAtomValue(automationsAtom)
  const ids = [...automationSelection.useSelectedIds()]
  const setSelection = useSetAtom(automationSelection.stateAtom)
  // An id whose automation is no longer listed yields an empty array and so drops out.
  const items = ids.flatMap((id) => listed.find((item) => item.id === id) ?? [])
  // A mixed selection counts as not enabled: with two on and one off, the entry turns all on. The
  // length is checked because `every` is true for an empty list.
  const areEnabled = items.length > 0 && items.every(({ enabled }) => enabled)
  return (
    <>
      <div className="px-2 py-1.5 text-xs text-muted-foreground">
        {t('automations.batchSelected', { count: ids.length })}
      </div>
      <Separator />
      <MenuItem
        onClick={() => {
          // `items` belongs to this render, so clearing the selection first doesn't empty what the
          // next line passes on.
          setSelection(clearMultiSelect)
          void automations.enableAll(items, !areEnabled)
        }}
      >
        {areEnabled ? <PowerOff /> : <Power />}
        {t(areEnabled ? 'automations.menuDisableAll' : 'automations.menuEnableAll')}
      </MenuItem>
      <Separator />
      <MenuItem
        variant="destructive"
        onClick={() => {
          // The selection is gone from the click on, whatever comes of the deletion.
          setSelection(clearMultiSelect)
          automations.askToDelete(items.map(({ id }) => id))
        }}
      >
        <Trash2 /> {t('automations.menuDelete')}
      </MenuItem>
    </>
  )
}
