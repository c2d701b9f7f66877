import { Button } from '@lumet/ui/controls/Button'
import { Tooltip, TooltipContent, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import { useState, type KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { useAtomValue } from 'jotai'
import { windowWorkspaceAtom } from '@/atoms/window-state'
import { useFocusOperations, useFocusZone } from '@/actions/focus-zones'
import { useHotkeyLabel } from '@/actions/use-action'
import { SquarePenRounded } from '@/components/icons/line-icons'
import { WorkspaceDataSourceMenu } from '@/components/warehouse/WorkspaceDataSourceMenu'
import { WorkspaceList } from '@/components/workspace/WorkspaceList'
import { getWorkspaceDisplayName } from '@/components/workspace/workspace-name'
import { navigate } from '@/navigation/navigate'
import { useNavigationState } from '@/navigation/navigation-context'
import { LeftSidebar } from './LeftSidebar'
import { isEntryActive, SIDEBAR_ENTRIES } from './sidebar-entries'

export interface ShellSidebarProps {
  onNewChat: () => void
  /** Called once the window shows the chosen view. */
  onViewChosen?: () => void
}

/** The window's left column: a new chat, and the views. */
export function ShellSidebar({ onNewChat, onViewChosen }: ShellSidebarProps) {
  const { t } = useTranslation()
  const state = useNavigationState()
  const workspace = useAtomValue(windowWorkspaceAtom)
  const newChatKey = useHotkeyLabel('app.newChat')
  const active = SIDEBAR_ENTRIES.find((entry) => isEntryActive(entry, state))
  const [focusedId, setFocusedId] = useState<string | null>(null)
  const tabStop = focusedId ?? active?.id ?? SIDEBAR_ENTRIES[0]?.id
  const { zoneRef } = useFocusZone({ zoneId: 'sidebar', focusFirst: focusTabStop })
  const { focusZone } = useFocusOperations()

  const onKeyDown = (event: KeyboardEvent) => {
    const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>('nav button')]
    const place = buttons.indexOf(event.target as HTMLElement)
    const target = {
      ArrowDown: buttons[(place + 1) % buttons.length],
      ArrowUp: buttons.at(place <= 0 ? -1 : place - 1),
      Home: buttons[0],
      End: buttons.at(-1),
    }[event.key]
    if (target) target.focus()
    else if (event.key === 'ArrowRight') focusZone('navigator', { intent: 'keyboard' })
    else return
    event.preventDefault()
  }

  return (
    <div ref={zoneRef} className="flex h-full flex-col gap-3 pt-13 pr-0.5 pl-2" onKeyDown={onKeyDown}>
      <Tooltip>
        <TooltipTrigger asChild>
          <Button
            variant="outline"
            className="justify-start gap-2.5 px-2.5 font-normal shadow-minimal"
            onClick={onNewChat}
          >
            <SquarePenRounded className="size-3.5" />
            {t('menu.newChat')}
          </Button>
        </TooltipTrigger>
        <TooltipContent side="right">{newChatKey}</TooltipContent>
      </Tooltip>
      <div className="-m-1 min-h-0 flex-1 overflow-y-auto p-1">
        <LeftSidebar
          items={SIDEBAR_ENTRIES.map((entry) => ({
            id: entry.id,
            title: t(entry.titleKey),
            icon: entry.icon,
            variant: entry === active ? 'default' : 'ghost',
            onClick() {
              navigate(entry.route)
              onViewChosen?.()
            },
          }))}
          getItemProps={(id) => ({
            tabIndex: id === tabStop ? 0 : -1,
            onFocus: () => setFocusedId(id),
          })}
        />
        <WorkspaceList onChosen={onViewChosen} />
      </div>
      {workspace && (
        <div className="pb-2">
          <WorkspaceDataSourceMenu
            workspaceId={workspace.id}
            workspaceName={getWorkspaceDisplayName(t, workspace)}
          />
        </div>
      )}
    </div>
  )
}

function focusTabStop(): void {
  document.querySelector<HTMLElement>('[data-focus-zone="sidebar"] nav [tabindex="0"]')?.focus()
}
