/*
 * Draws the header of a foldable group as a button, with a context menu that folds this group or
 * all of them. It keeps no fold state of its own: clicks only call back to the owner, and the
 * header changes when new props arrive.
 */
import {
  ContextMenu,
  ContextMenuTrigger,
  StyledContextMenuContent,
  StyledContextMenuItem,
  StyledContextMenuSeparator,
} from '@lumet/ui/controls/StyledContextMenu'
import { cn } from '@lumet/ui/lib/cn'
import { ChevronRight } from 'lucide-react'
import { useTranslation } from 'react-i18next'

export interface CollapsibleGroupHeaderProps {
  label: string
  /** While the group is folded away: how many items it hides. */
  collapsedCount?: number
  /**
   * Called by a click on the header and by the first item of its menu, for folding and unfolding
   * alike.
   */
  onToggle: () => void
  onCollapseAll?: () => void
  onExpandAll?: () => void
}

export function CollapsibleGroupHeader(props: CollapsibleGroupHeaderProps) {
  const { label, collapsedCount, onToggle, onCollapseAll, onExpandAll } = props
  // Only undefined means open. A count of 0 still means folded and shows "· 0", which a plain
  // truth test would get wrong.
  const isCollapsed = collapsedCount !== undefined
  const { t } = useTranslation()
  // The button is out of the tab order; `moveToOrFromHeader` finds it by `data-group-header` and
  // focuses it from the arrow keys.
  return (
    <ContextMenu>
      <ContextMenuTrigger asChild>
        <button
          type="button"
          data-group-header
          tabIndex={-1}
          aria-expanded={!isCollapsed}
          onClick={onToggle}
          className="flex w-full items-center gap-1.5 px-4 pt-3 pb-1.5 text-left text-2xs font-medium tracking-wider text-muted-foreground uppercase -outline-offset-2 transition-colors hover:text-foreground"
        >
          <ChevronRight className={cn('size-3 shrink-0 transition-transform', !isCollapsed && 'rotate-90')} />
          <span className="truncate">{label}</span>
          {isCollapsed && <span className="shrink-0">· {collapsedCount}</span>}
        </button>
      </ContextMenuTrigger>
      <StyledContextMenuContent>
        <StyledContextMenuItem onClick={onToggle}>
          {t(isCollapsed ? 'list.expand' : 'list.collapse')}
        </StyledContextMenuItem>
        <StyledContextMenuSeparator />
        <StyledContextMenuItem onClick={onCollapseAll}>{t('list.collapseAll')}</StyledContextMenuItem>
        <StyledContextMenuItem onClick={onExpandAll}>{t('list.expandAll')}</StyledContextMenuItem>
      </StyledContextMenuContent>
    </ContextMenu>
  )
}
