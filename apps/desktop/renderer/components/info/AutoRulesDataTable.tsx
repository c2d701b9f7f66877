/*
 * Lists the rules that put labels on sessions by themselves, one row for a rule. The label tree is
 * flattened by collectAutoRules, and the flat rows go with the column definitions to
 * TableWithFullscreen, which does the searching, scrolling and enlarging. Rows are rebuilt when
 * the data changes and columns when the language function changes.
 */
import type { AutoLabelRule, LabelConfig } from '@lumet/shared/labels/label-types'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { LabelIcon } from '@/components/icons/LabelIcon'
import { recordColumns } from '@/components/ui/record-table/record-columns'
import { Info_Badge } from './Info_Badge'
import { PatternBadge } from './PatternBadge'
import { Absent, CutText, REST, sortable } from './table-cells'
import { TableWithFullscreen } from './TableWithFullscreen'

export interface AutoRulesDataTableProps {
  /** The root labels, each with its children. */
  data: LabelConfig[]
  /**
   * Turned into an object with this table's own placeholder when true; otherwise no search field
   * appears.
   */
  searchable?: boolean
  maxHeight?: number
  fullscreen?: boolean
  fullscreenTitle?: string
}

/**
 * A label with several rules yields several rows, so the label is repeated beside each rule for
 * the cells to draw.
 */
export interface AutoRuleRow {
  label: LabelConfig
  rule: AutoLabelRule
}

const column = recordColumns<AutoRuleRow>()

/** By which messages sessions get their labels. */
export function AutoRulesDataTable(props: AutoRulesDataTableProps) {
  const { data, searchable, maxHeight = 400, fullscreen } = props
  const { t } = useTranslation()
  // The subtitle counts these rows, so it gives the number of rules and not of labels.
  const rows = useMemo(() => collectAutoRules(data), [data])
  const columns = useMemo(
    () => [
      column.accessor(({ label }) => label.name, {
        id: 'label',
        header: sortable(t('table.label')),
        cell: ({ row: { original } }) => (
          <span className="flex items-center gap-2">
            <LabelIcon label={original.label} size="md" />
            <span className="truncate">{original.label.name}</span>
          </span>
        ),
        minSize: 100,
      }),
      column.accessor(({ rule }) => rule.pattern, {
        id: 'pattern',
        header: sortable(t('table.pattern')),
        // Patterns of 25 characters or more get a tooltip with the whole text.
        cell: ({ row }) => <PatternBadge pattern={row.original.rule.pattern} maxWidth={200} cutFrom={25} />,
        minSize: 120,
      }),
      column.accessor(({ rule }) => rule.flags || 'gi', {
        id: 'flags',
        header: t('table.flags'),
        // The fallback must match the accessor's, or the column's value would differ from what is
        // shown. It uses || so that an empty flags string also reads as gi.
        cell: ({ row }) => (
          <span className="font-mono text-xs text-muted-foreground">{row.original.rule.flags || 'gi'}</span>
        ),
        minSize: 50,
      }),
      column.accessor(({ rule }) => rule.valueTemplate ?? '', {
        id: 'template',
        header: t('table.template'),
        // The accessor turns a missing template into an empty string, and this test treats both
        // alike, showing the placeholder. The description column does the same.
        cell: ({ row: { original } }) =>
          original.rule.valueTemplate ? (
            <Info_Badge color="muted" className="font-mono">
              {original.rule.valueTemplate}
            </Info_Badge>
          ) : (
            <Absent />
          ),
        minSize: 80,
      }),
      column.accessor(({ rule }) => rule.description ?? '', {
        id: 'description',
        header: t('common.description'),
        cell: ({ row: { original } }) =>
          original.rule.description ? <CutText text={original.rule.description} /> : <Absent />,
        meta: REST,
      }),
    ],
    [t],
  )
  return (
    <TableWithFullscreen
      columns={columns}
      data={rows}
      searchable={searchable && { placeholder: t('table.searchRules') }}
      emptyContent={t('settings.labels.noAutoApplyRules')}
      maxHeight={maxHeight}
      fullscreen={fullscreen}
      title={props.fullscreenTitle ?? t('settings.labels.autoApplyRules')}
      subtitle={t('table.ruleCount', { count: rows.length })}
    />
  )
}

/** A label's own rules stand before those of its children. */
export function collectAutoRules(labels: LabelConfig[]): AutoRuleRow[] {
  // Depth first: a label A with rules r1 and r2 and a child B with r3 gives A/r1, A/r2, B/r3. A
  // label without rules adds no row of its own, but its children are still visited. A rule keeps
  // the label it was found on, not the root above it.
  return labels.flatMap((label) => [
    ...(label.autoRules ?? []).map((rule) => ({ label, rule })),
    ...collectAutoRules(label.children ?? []),
  ])
}
