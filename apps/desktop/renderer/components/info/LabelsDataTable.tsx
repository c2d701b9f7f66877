/*
 * Shows labels as an expandable tree with colour, name and value type. The nested data goes
 * unflattened to TableWithFullscreen, and childrenOf tells the table where to descend. The name
 * cell draws the indentation and the toggle, using the expansion state that the table's row object
 * keeps.
 */
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import { cn } from '@lumet/ui/lib/cn'
import { ChevronRight } from 'lucide-react'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { LabelIcon } from '@/components/icons/LabelIcon'
import { recordColumns, type RecordTableRow } from '@/components/ui/record-table/record-columns'
import { Info_Badge } from './Info_Badge'
import { Absent, sortable } from './table-cells'
import { TableWithFullscreen } from './TableWithFullscreen'

export interface LabelsDataTableProps {
  /** The root labels, each with its children. */
  data: LabelConfig[]
  searchable?: boolean
  maxHeight?: number
  fullscreen?: boolean
  fullscreenTitle?: string
}

/**
 * Created once at module level, so the columns memo need not list it.
 */
const column = recordColumns<LabelConfig>()
/**
 * An empty list becomes undefined, so a label whose children were all removed counts as a leaf,
 * both for the table and for the icon.
 */
const childrenOf = ({ children }: LabelConfig) => (children?.length ? children : undefined)

/** The labels of a workspace as a tree. */
export function LabelsDataTable(props: LabelsDataTableProps) {
  const { data, searchable, maxHeight = 400, fullscreen } = props
  const { t } = useTranslation()
  const columns = useMemo(
    () => [
      column.display({
        id: 'color',
        header: t('common.color'),
        // Asks childrenOf for the same answer the tree gets, so the icon and the toggle agree on
        // which labels are parents.
        cell: ({ row }) => (
          <LabelIcon label={row.original} size="lg" hasChildren={!!childrenOf(row.original)} />
        ),
        minSize: 60,
        size: 60,
        maxSize: 60,
      }),
      column.accessor('name', {
        header: sortable(t('common.name')),
        cell: ({ row }) => <ExpandableNameCell row={row} />,
        meta: { fillWidth: true, truncate: true },
      }),
      column.accessor('valueType', {
        header: sortable(t('common.type')),
        // Labels without a value type get the placeholder; the others look up their translation by
        // the type's own name.
        cell: ({ row: { original } }) =>
          original.valueType ? (
            <Info_Badge color="muted" className="capitalize">
              {t(`sidebar.labelValueType.${original.valueType}`)}
            </Info_Badge>
          ) : (
            <Absent />
          ),
        minSize: 120,
      }),
    ],
    [t],
  )
  // Passing getSubRows makes this a tree and so switches paging off. The subtitle counts the whole
  // tree, as data.length would give the roots alone.
  return (
    <TableWithFullscreen
      columns={columns}
      data={data}
      getSubRows={childrenOf}
      searchable={searchable && { placeholder: t('table.searchLabels') }}
      emptyContent={t('table.noLabelsConfigured')}
      maxHeight={maxHeight}
      fullscreen={fullscreen}
      title={props.fullscreenTitle ?? t('sidebar.labels')}
      subtitle={t('table.labelCount', { count: countLabels(data) })}
    />
  )
}

function countLabels(labels: LabelConfig[]): number {
  // Each label adds one plus its descendants. For two roots, the first with two children, the sum
  // goes 0 + 1 + 2 = 3, then 3 + 1 + 0 = 4.
  return labels.reduce((count, { children = [] }) => count + 1 + countLabels(children), 0)
}

/**
 * The indentation is 16px a level, so a grandchild at depth 2 starts at 32px. Leaves get an empty
 * box of the toggle's size, which keeps their names in line with those of expandable siblings.
 */
function ExpandableNameCell({ row }: { row: RecordTableRow<LabelConfig> }) {
  const { t } = useTranslation()
  // The row's own state drives the arrow, the label and aria-expanded together, so they can't
  // disagree.
  const isOpen = row.getIsExpanded()
  return (
    <div className="flex items-center gap-1" style={{ paddingLeft: row.depth * 16 }}>
      {row.subRows.length > 0 ? (
        <button
          type="button"
          aria-expanded={isOpen}
          aria-label={t(isOpen ? 'list.collapse' : 'list.expand')}
          onClick={() => row.toggleExpanded()}
          className="grid size-4 shrink-0 place-items-center rounded-sm text-muted-foreground hover:bg-foreground/7 hover:text-foreground"
        >
          <ChevronRight className={cn('size-3 transition-transform duration-150', isOpen && 'rotate-90')} />
        </button>
      ) : (
        <span className="size-4 shrink-0" />
      )}
      <span className="truncate" title={row.original.name}>
        {row.original.name}
      </span>
    </div>
  )
}
