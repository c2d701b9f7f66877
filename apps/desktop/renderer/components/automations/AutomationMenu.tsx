/*
 * Builds the entries for one automation: switch, test, duplicate, send and delete. The item
 * components come from a hook, not from a fixed kind of menu. The commands go by id to the
 * automations of the app shell context, except sending, which only fills an atom.
 */
import { useMenuComponents } from '@lumet/ui/controls/menu-components'
import { useAtomValue, useSetAtom } from 'jotai'
import { Copy, Play, Power, PowerOff, Send, Trash2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { resourcesToSendAtom, workspacesAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import type { AutomationListItem } from '@/lib/automations/automation-item'

export interface AutomationMenuProps {
  automation: AutomationListItem
  /** Offers to copy it to another workspace, if there is one. */
  canSend?: boolean
  /** What comes of a test is told on the automation's page only. */
  onTest?: () => void
}

/** The body of an automation's menu, in the list and on its page. */
export function AutomationMenu({ automation, canSend, onTest }: AutomationMenuProps) {
  const { id, name, enabled } = automation
  const { t } = useTranslation()
  const { MenuItem, Separator } = useMenuComponents()
  const { automations } = useAppShellContext()
  // The window's own workspace is in this list as well, so it takes two before there is another to
  // send to.
  const hasOthers = useAtomValue(workspacesAtom).length > 1
  const send = useSetAtom(resourcesToSendAtom)
  return (
    <>
      <MenuItem onClick={() => automations.toggle(id)}>
        {enabled ? <PowerOff /> : <Power />}
        {t(enabled ? 'automations.menuDisable' : 'automations.menuEnable')}
      </MenuItem>
      <MenuItem
        onClick={() => {
          // The test is started but not awaited, so `onTest` runs at once and the caller can turn
          // to the automation's page while the test is still going.
          void automations.test(id)
          onTest?.()
        }}
      >
        <Play /> {t('automations.runTest')}
      </MenuItem>
      <MenuItem onClick={() => automations.duplicate(id)}>
        <Copy /> {t('automations.menuDuplicate')}
      </MenuItem>
      {canSend && hasOthers && (
        <MenuItem onClick={() => send({ kind: 'automation', ids: [id], label: name })}>
          <Send /> {t('sessionMenu.sendToWorkspace')}
        </MenuItem>
      )}
      <Separator />
      <MenuItem variant="destructive" onClick={() => automations.askToDelete([id])}>
        <Trash2 /> {t('automations.menuDelete')}
      </MenuItem>
    </>
  )
}
