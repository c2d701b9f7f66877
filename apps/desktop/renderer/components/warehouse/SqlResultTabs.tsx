/*
 * Draws the strip of query results, each with a button to show it and one to remove it. It keeps
 * no state: clicks report a tab's id, and the parent passes back the new tabs and the active id.
 * Arrow keys are handled for the whole strip by `pickByArrows`.
 */
import { useTranslation } from 'react-i18next'
import { cn } from '@lumet/ui/lib/cn'
import { nameWith } from '@lumet/ui/lib/name-with'
import { useShownLanguage } from '@lumet/ui/lib/shown-language'
import { Gauge, Plus, Trash2, X } from 'lucide-react'
import { useDay } from '@/hooks/use-minute'
import { pickByArrows } from '@/lib/focus/pick-by-arrows'
import type { ResultTab } from './use-sql-runs'

/**
 * An error is looked at before the plan, so a failed explain shows the cross. Only the cross has a
 * label, because the other icons tell nothing that must be read aloud.
 */
function TabIcon({ tab }: { tab: ResultTab }) {
  const { t } = useTranslation()
  if (tab.error) return <X className="size-3.5 text-destructive-text" aria-label={t('sqlConsole.failed')} />
  return tab.explainPlan ? <Gauge className="size-3.5" /> : <Plus className="size-3.5" />
}

/**
 * Scrolls just as far as needed, and not at all when the tab is in full view. As a ref it must
 * stay outside the component: a new function at each render would make React call it each time and
 * pull the strip back while the user scrolls. React passes null when the ref is taken off, hence
 * the `?.`.
 */
function showInStrip(tab: HTMLElement | null): void {
  tab?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
}

interface SqlResultTabsProps {
  tabs: ResultTab[]
  /**
   * Undefined marks no tab as active.
   */
  activeId: number | undefined
  onSelect: (id: number) => void
  onRemove: (id: number) => void
}

export function SqlResultTabs({ tabs, activeId, onSelect, onRemove }: SqlResultTabsProps) {
  const { t } = useTranslation()
  const language = useShownLanguage()
  // Compared with each tab's day, so that only results from another day show a date before their
  // time.
  const today = useDay()
  return (
    <div
      role="tablist"
      aria-label={t('sqlConsole.results')}
      onKeyDown={pickByArrows}
      className="flex shrink-0 gap-1 overflow-x-auto pb-1"
    >
      {tabs.map((tab) => {
        const isActive = tab.id === activeId
        return (
          <div
            key={tab.id}
            ref={isActive ? showInStrip : undefined}
            className={cn(
              'group flex h-7 shrink-0 items-center rounded-md text-xs',
              isActive ? 'bg-foreground/8' : 'text-muted-foreground hover:bg-foreground/4',
            )}
          >
            <button
              type="button"
              role="tab"
              aria-selected={isActive}
              title={tab.sql}
              onClick={() => onSelect(tab.id)}
              className="flex h-full items-center gap-1.5 rounded-md pl-2"
            >
              <TabIcon tab={tab} />
              <span className="max-w-40 truncate font-mono">{tab.sql.slice(0, 30)}</span>
              <span className="text-muted-foreground tabular-nums">
                {/* With its month as a word: 1/2/2027 is a day of January to some, and of February to others. */}
                {tab.day !== today &&
                  `${new Date(tab.day).toLocaleDateString(language, { dateStyle: 'medium' })} `}
                {tab.timestamp}
              </span>
            </button>
            <button
              type="button"
              aria-label={nameWith(t('sqlConsole.removeResult'), tab.sql.slice(0, 30))}
              onClick={() => onRemove(tab.id)}
              className="mx-0.5 grid size-6 place-items-center rounded opacity-0 transition-opacity group-hover:opacity-100 hover:text-destructive-text focus-visible:opacity-100"
            >
              <Trash2 className="size-3.5" />
            </button>
          </div>
        )
      })}
    </div>
  )
}
