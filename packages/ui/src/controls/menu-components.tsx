/*
 * Lets one menu body be written once and drawn with the parts of either kind of menu. A provider
 * puts one of two fixed sets into a context, and the body takes its parts from there through the
 * hook, so it must stand below the provider of its own menu.
 */
import { createContext, use, type ReactNode } from 'react'
import {
  StyledContextMenuItem,
  StyledContextMenuSeparator,
  StyledContextMenuSub,
  StyledContextMenuSubContent,
  StyledContextMenuSubTrigger,
} from './StyledContextMenu'
import {
  DropdownMenuSub,
  StyledDropdownMenuItem,
  StyledDropdownMenuSeparator,
  StyledDropdownMenuSubContent,
  StyledDropdownMenuSubTrigger,
} from './StyledDropdown'

const DROPDOWN_SET = {
  MenuItem: StyledDropdownMenuItem,
  Separator: StyledDropdownMenuSeparator,
  Sub: DropdownMenuSub,
  SubTrigger: StyledDropdownMenuSubTrigger,
  SubContent: StyledDropdownMenuSubContent,
}

export type MenuComponents = typeof DROPDOWN_SET

/**
 * Typed by the dropdown set, so a part added there does not compile until it has a counterpart
 * here.
 */
const CONTEXT_SET: MenuComponents = {
  MenuItem: StyledContextMenuItem,
  Separator: StyledContextMenuSeparator,
  Sub: StyledContextMenuSub,
  SubTrigger: StyledContextMenuSubTrigger,
  SubContent: StyledContextMenuSubContent,
}

/**
 * A body without a provider above it gets the dropdown parts.
 */
const MenuComponentsContext = createContext(DROPDOWN_SET)

/** The parts to write a menu's body with, so that the same body serves a dropdown and a context menu. */
export function useMenuComponents(): MenuComponents {
  return use(MenuComponentsContext)
}

export function DropdownMenuProvider({ children }: { children: ReactNode }) {
  return <MenuComponentsContext value={DROPDOWN_SET}>{children}</MenuComponentsContext>
}

export function ContextMenuProvider({ children }: { children: ReactNode }) {
  return <MenuComponentsContext value={CONTEXT_SET}>{children}</MenuComponentsContext>
}
