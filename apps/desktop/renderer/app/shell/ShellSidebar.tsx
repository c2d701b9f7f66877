/*
 * Lays out the left column and runs keyboard focus within it. The entries come from
 * useSidebarItems and are drawn by LeftSidebar, while this component decides which of them is the
 * tab stop: one entry has tabIndex 0, the others -1, and the arrow keys move between them.
 * Focusing an entry stores its id, which makes it the new tab stop. The column registers as the
 * focus zone "sidebar", and focusTabStop finds the tab stop in the DOM when the zone is to be
 * focused.
 */
import { Button } from '@lumet/ui/controls/Button'
import { ContextMenuProvider } from '@lumet/ui/controls/menu-components'
import { ScrollArea } from '@lumet/ui/controls/ScrollArea'
import {
  ContextMenu,
  ContextMenuTrigger,
  StyledContextMenuContent,
} from '@lumet/ui/controls/StyledContextMenu'
import { Tooltip, TooltipContent, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import { useAtomValue } from 'jotai'
import { memo, useState, type KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { useFocusOperations, useFocusZone } from '@/actions/focus-zones'
import { useHotkeyLabel } from '@/actions/use-action'
import { hasRemoteWorkspacesAtom } from '@/atoms/window-state'
import { SquarePenRounded } from '@/components/icons/line-icons'
import { WorkspaceProjectTree } from '@/components/workspace/project-tree/WorkspaceProjectTree'
import { WorkspaceSwitcher } from '@/components/workspace/WorkspaceSwitcher'
import { focusByArrows } from '@/lib/focus/arrow-focus'
import { LeftSidebar } from './LeftSidebar'
import { SidebarMenu } from './SidebarMenu'
import { SidebarSessionSearch } from './SidebarSessionSearch'
import { useSidebarItems } from './use-sidebar-items'

export interface ShellSidebarProps {
  onNewChat: () => void
  /** Called once the window shows the chosen view. */
  onViewChosen?: () => void
  /** Called when it is on its way to a chat or the settings of a workspace. */
  onPageChosen?: () => void
}

/** The window's left column: a new chat, the views, and all workspaces. */
export function ShellSidebar({ onNewChat, onViewChosen, onPageChosen }: ShellSidebarProps) {
  // The two callbacks take different ways: onViewChosen goes into the entries, onPageChosen to the
  // search and the project tree.
  const items = useSidebarItems(onViewChosen)
  const hasRemoteWorkspaces = useAtomValue(hasRemoteWorkspacesAtom)
  // Looks at the top entries only, not at those inside sections.
  const active = items.find(({ variant }) => variant === 'default')
  const [focusedId, setFocusedId] = useState<string | null>(null)
  // The entry focused last wins, then the active one, then the first. With nothing focused yet and
  // the second entry active, Tab lands on the second. An empty list gives undefined and no tab
  // stop.
  const tabStop = focusedId ?? active?.id ?? items[0]?.id
  const { zoneRef } = useFocusZone({ zoneId: 'sidebar', focusFirst: focusTabStop })
  const { focusZone } = useFocusOperations()

  // Sits on the whole column, so it has to sort out keys that come from elsewhere: the new chat
  // button, for one, is not inside a nav and is left alone.
  const onKeyDown = (event: KeyboardEvent) => {
    // An entry that is being moved takes the arrows itself.
    if (event.defaultPrevented || !(event.target as Element).closest('nav button')) return
    // Buttons are collected anew on each key press, in document order, so sections that have
    // opened or closed since are taken into account. A true result means the key was used up here.
    if (focusByArrows(event, [...event.currentTarget.querySelectorAll<HTMLElement>('nav button')])) return
    if (event.key !== 'ArrowRight') return
    // ArrowRight leaves the column for the navigator zone. The keyboard intent tells the zone code
    // how the move came about.
    focusZone('navigator', { intent: 'keyboard' })
    event.preventDefault()
  }

  return (
    <div ref={zoneRef} className="flex h-full flex-col gap-2 pt-13 pr-0.5 pl-2" onKeyDown={onKeyDown}>
      <NewChatButton onClick={onNewChat} />
      <ScrollArea className="-mx-1 -mt-1 flex-1">
        <div className="overflow-x-clip p-1 pb-3">
          <SidebarSessionSearch onChosen={onPageChosen} />
          <LeftSidebar
            items={items}
            getSidebarItemProps={(id) => ({
              tabIndex: id === tabStop ? 0 : -1,
              // Runs for focus by mouse, Tab or arrows alike, so the tab stop follows however the
              // entry was reached.
              onFocus: () => setFocusedId(id),
            })}
          />
          <WorkspaceProjectTree onChosen={onPageChosen} />
        </div>
      </ScrollArea>
      {/* Nothing else leads back to a server that was moved. */}
      {hasRemoteWorkspaces && <WorkspaceSwitcher />}
    </div>
  )
}

/**
 * Memoised because the column renders again whenever focus moves to another entry. That helps only
 * as long as the caller passes the same onClick function.
 */
const NewChatButton = memo(function NewChatButton({ onClick }: { onClick: () => void }) {
  const { t } = useTranslation()
  const newChatKey = useHotkeyLabel('app.newChat')
  return (
    <ContextMenu>
      <Tooltip>
        <TooltipTrigger>
          <ContextMenuTrigger asChild>
            <Button
              variant="outline"
              className="justify-start gap-2.5 px-2.5 font-normal shadow-minimal"
              onClick={onClick}
            >
              <SquarePenRounded className="size-3.5" />
              {t('menu.newChat')}
            </Button>
          </ContextMenuTrigger>
        </TooltipTrigger>
        <TooltipContent side="right">{newChatKey}</TooltipContent>
      </Tooltip>
      <StyledContextMenuContent>
        <ContextMenuProvider>
          <SidebarMenu type="newSession" />
        </ContextMenuProvider>
      </StyledContextMenuContent>
    </ContextMenu>
  )
})

/**
 * Lives outside the component because it reads the tab stop from the DOM and needs no state. The
 * selector must keep matching the zone id and the nav element around the entries; if nothing
 * matches, focus stays where it is.
 */
function focusTabStop(): void {
  document.querySelector<HTMLElement>('[data-focus-zone="sidebar"] nav [tabindex="0"]')?.focus()
}
