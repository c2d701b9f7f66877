import type { LucideIcon } from 'lucide-react'
import type { ReactElement, ReactNode } from 'react'
import type { SidebarMenuProps } from './SidebarMenu'

export interface SeparatorItem {
  id: string
  type: 'separator'
}

export interface LinkItem {
  /** What is moved by hand has its own id after the last colon. */
  id: string
  title: string
  /** At the right end, while the pointer is on the entry: a count for instance. */
  label?: ReactNode
  icon: LucideIcon | ReactElement
  /** The active entry is drawn highlighted, by `default`. */
  variant: 'default' | 'ghost'
  onClick?: () => void
  expandable?: boolean
  expanded?: boolean
  onToggle?: () => void
  /** Its section. */
  items?: SidebarItem[]
  /** The section's entries before the first rule can be moved. Gets their own ids in the new order. */
  sortable?: { onReorder: (ids: string[]) => void }
  compact?: boolean
  contextMenu?: SidebarMenuProps
  /** Hangs from the entry, which stays highlighted meanwhile. */
  popover?: ReactNode
}

export type SidebarItem = LinkItem | SeparatorItem

export function isSeparatorItem(item: SidebarItem): item is SeparatorItem {
  return 'type' in item
}
