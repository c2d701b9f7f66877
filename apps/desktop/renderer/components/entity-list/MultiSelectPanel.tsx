/*
 * Shows how many items are selected, how to extend or clear the selection, and what can be done
 * with all of them. The hints are translated sentences in which `Trans` swaps named placeholders
 * for key caps, so each language can put the keys where its grammar wants them.
 */
import { Kbd, KbdGroup } from '@lumet/ui/controls/Kbd'
import type { ReactNode } from 'react'
import { Trans, useTranslation } from 'react-i18next'
import type { ResourceKind } from '@/atoms/window-state'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { isMac } from '@/lib/platform'

export interface MultiSelectPanelProps {
  /**
   * Ends the translation key of the heading, as in `multiSelect.selected.session`, so a new kind
   * needs a text of its own.
   */
  kind: ResourceKind | 'session'
  count: number
  /** What can be done with all of them. */
  children?: ReactNode
}

/** Stands in place of a page while several items of a list are selected. */
export function MultiSelectPanel({ kind, count, children }: MultiSelectPanelProps) {
  const { t } = useTranslation()
  return (
    <>
      <PanelHeader />
      {/* It is the list's: Escape clears the selection from here, too. */}
      <div data-focus-zone="navigator" tabIndex={-1} className="flex min-h-0 flex-1 outline-none">
        <div className="m-auto flex max-w-md flex-col items-center gap-3 p-6 text-center text-sm text-balance text-muted-foreground">
          <div className="grid size-16 place-items-center rounded-full bg-foreground/5 text-2xl font-semibold text-foreground tabular-nums">
            {count}
          </div>
          <h1 className="text-base font-medium text-foreground">
            {t(`multiSelect.selected.${kind}`, { count })}
          </h1>
          <p className="leading-6">
            <Trans
              t={t}
              i18nKey="multiSelect.selectionHint"
              components={{
                cmdClick: <KeyWith name={isMac ? '⌘' : 'Ctrl'} />,
                shiftClick: <KeyWith name={isMac ? '⇧' : 'Shift'} />,
              }}
            />
          </p>
          <p className="leading-6">
            <Trans t={t} i18nKey="multiSelect.clearSelection" components={{ kbd: <Kbd /> }} />
          </p>
          {children && <div className="mt-2 flex flex-wrap justify-center gap-2">{children}</div>}
        </div>
      </div>
    </>
  )
}

/**
 * Two caps side by side: the modifier key and what is pressed with it. `name` depends on the
 * platform, such as `⌘` on a Mac and `Ctrl` elsewhere, while `Trans` fills `children` with the
 * words that the translation puts inside the placeholder.
 */
function KeyWith({ name, children }: { name: string; children?: ReactNode }) {
  return (
    <KbdGroup>
      <Kbd>{name}</Kbd>
      <Kbd>{children}</Kbd>
    </KbdGroup>
  )
}
