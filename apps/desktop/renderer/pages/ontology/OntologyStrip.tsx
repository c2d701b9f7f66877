/*
 * Shows one wrapping line with the counts of an ontology, how much of it is built, and the switch
 * between graph and YAML. It keeps no state: the counts, the build flag and the mode come in
 * through props, and clicks go back through the two callbacks. While a build runs, a spinner
 * stands where the button for the remaining tables would be.
 */
import { useTranslation } from 'react-i18next'
import type { OntologyStats } from '@lumet/shared/protocol/contracts/ontology'
import { Button } from '@lumet/ui/controls/Button'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { SettingsSegmentedControl } from '@/components/settings/SettingsSegmentedControl'

export type DisplayMode = 'graph' | 'yaml'

/**
 * Each row holds a key of the stats, the last part of its translation key and the colour of its
 * dot. The first two can differ: `business_logic` is read from the stats but labelled by
 * `ontology.stat.businessLogic`. The order here is the order on screen.
 */
const ITEMS: [name: keyof OntologyStats, text: string, color: string][] = [
  ['concepts', 'concepts', '#0969da'],
  ['tables', 'tables', '#dd6810'],
  ['domains', 'domains', '#1f883d'],
  ['metrics', 'metrics', '#bf8700'],
  ['business_logic', 'businessLogic', '#8250df'],
  ['join_hints', 'joinHints', '#6366f1'],
]

function OverviewItem({ value, label, color }: { value: number; label: string; color: string }) {
  return (
    <span className="flex items-center gap-1.5">
      <span className="size-2 rounded-full" style={{ background: color }} />
      <b className="tabular-nums">{value}</b>
      <span className="text-muted-foreground">{label}</span>
    </span>
  )
}

interface OntologyStripProps {
  stats: OntologyStats
  /**
   * While this is undefined, neither the built count nor the button appears.
   */
  completeness: { total: number; done: number; isUnfinished?: boolean } | undefined
  isBuilding: boolean
  onBuildRemaining: () => void
  mode: DisplayMode
  onModeChange: (mode: DisplayMode) => void
}

/** What the ontology holds, and how it is shown. */
export function OntologyStrip(props: OntologyStripProps) {
  const { t } = useTranslation()
  const { stats, completeness, isBuilding, onBuildRemaining, mode, onModeChange } = props
  // `isUnfinished` outweighs the numbers: 4 of 4 with the flag set still offers the button, as 4
  // of 5 does without it.
  const isIncomplete = completeness && (completeness.isUnfinished || completeness.done < completeness.total)
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-2 text-xs">
      {ITEMS.map(([name, text, color]) => (
        <OverviewItem key={name} value={stats[name]} label={t(`ontology.stat.${text}`)} color={color} />
      ))}
      {completeness && (
        <span lang="zh-CN" className="text-muted-foreground">
          已构建 {completeness.done}/{completeness.total}
        </span>
      )}
      {isIncomplete && !isBuilding && (
        <>
          <Button lang="zh-CN" variant="secondary" size="sm" onClick={onBuildRemaining}>
            Build 剩余
          </Button>
          <span className="text-muted-foreground">{t('turnCard.acceptPlanHint')}</span>
        </>
      )}
      {isBuilding && (
        <span className="flex items-center gap-1.5 text-muted-foreground">
          <Spinner />
          {t('ontology.building')}
        </span>
      )}
      <span className="ml-auto flex items-center gap-0.5">
        {mode === 'graph' && (
          <span className="mr-3 hidden text-muted-foreground @5xl/panel:inline">
            {t('ontology.clickNode')}
          </span>
        )}
        <SettingsSegmentedControl
          size="sm"
          aria-label={t('menu.view')}
          value={mode}
          onValueChange={onModeChange}
          options={[
            { value: 'graph', label: t('ontology.graph') },
            { value: 'yaml', label: 'YAML' },
          ]}
        />
      </span>
    </div>
  )
}
