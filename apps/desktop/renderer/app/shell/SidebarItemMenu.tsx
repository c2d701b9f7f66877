/*
 * Wraps an entry's button in a context menu when the entry has one, and places the entry's popover
 * beside it.
 */
import { ContextMenuProvider } from '@lumet/ui/controls/menu-components'
import {
  ContextMenu,
  ContextMenuTrigger,
  StyledContextMenuContent,
} from '@lumet/ui/controls/StyledContextMenu'
import type { ReactElement } from 'react'
import type { LinkItem } from './sidebar-items'
import { SidebarMenu } from './SidebarMenu'

/** Gives an entry's button the entry's menu, if it has one. */
export function SidebarItemMenu({ item, children }: { item: LinkItem; children: ReactElement }) {
  const { contextMenu, popover } = item
  // The relative box gives an absolutely placed popover anchor its bounds. The popover stands
  // outside the context menu, so it does not depend on the menu staying open. With asChild the
  // button itself becomes the trigger, so it must pass on the props it receives, as SidebarButton
  // does.
  return (
    <div className="relative">
      {contextMenu ? (
        <ContextMenu>
          <ContextMenuTrigger asChild>{children}</ContextMenuTrigger>
          <StyledContextMenuContent>
            <ContextMenuProvider>
              <SidebarMenu {...contextMenu} />
            </ContextMenuProvider>
          </StyledContextMenuContent>
        </ContextMenu>
      ) : (
        children
      )}
      {popover}
    </div>
  )
}
