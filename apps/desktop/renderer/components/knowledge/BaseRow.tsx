/*
 * Draws one knowledge base as a row of the list, with its counts and the data sources to which it
 * is bound. The row itself is a button that selects the base. The buttons for binding and deleting
 * lie beside it in the list item and not within it, since a button may not hold another. They
 * appear on hover or focus, when the name makes room for them on the right.
 */
import { IconButton } from '@lumet/ui/controls/IconButton'
import { cn } from '@lumet/ui/lib/cn'
import { BookOpen, Library, Link2, Trash2 } from 'lucide-react'
import { EntityListBadge } from '@/components/entity-list/EntityListBadge'
import { navigatorRowClass } from '@/components/entity-list/navigator-row'
import { bringIntoView } from '@/lib/bring-into-view'
import { isOfficial, type KbBase } from '@/lib/warehouse/kb-tools'

export interface BaseRowProps {
  /**
   * Changes colours and text only through navigatorRowClass and aria-current; the row is also
   * brought into view when it becomes selected.
   */
  base: KbBase
  isSelected: boolean
  /** Names of data sources by their ids, once they are known. */
  sourceNames: ReadonlyMap<string, string> | undefined
  onSelect: () => void
  onBind: () => void
  onDelete: () => void
}

export function BaseRow({ base, isSelected, sourceNames, onSelect, onBind, onDelete }: BaseRowProps) {
  // An official base has neither the line about its binding nor the two buttons, so onBind and
  // onDelete are never called for it.
  const isBuiltIn = isOfficial(base)
  const Icon = isBuiltIn ? BookOpen : Library
  // One that is added anew has another id.
  const nameSource = (key: string) => (sourceNames ? (sourceNames.get(key) ?? '已删除的数据源') : key)
  // A set, so that two deleted sources, which share one label, are told once. Until the names are
  // known the bare keys stand here, lest a source be called deleted too early.
  const bound = new Set((base.datasource_keys ?? []).map(nameSource))
  return (
    <li className="group relative">
      <button
        type="button"
        ref={isSelected ? bringIntoView : undefined}
        aria-current={isSelected || undefined}
        onClick={onSelect}
        className={navigatorRowClass(isSelected, 'items-start gap-3')}
      >
        <span className="grid size-8 shrink-0 place-items-center rounded-md bg-foreground/5 text-muted-foreground">
          <Icon className="size-4" />
        </span>
        <span className="min-w-0 flex-1 text-xs text-muted-foreground">
          <span
            className={cn(
              'flex items-center gap-1.5',
              !isBuiltIn && 'group-focus-within:pr-16 group-hover:pr-16',
            )}
          >
            <span className="truncate text-sm font-medium text-foreground">{base.name}</span>
            {isBuiltIn && <EntityListBadge>内置</EntityListBadge>}
          </span>
          <span className="flex gap-2.5 tabular-nums">
            <span>{base.docs} 文档</span>
            <span>{base.chunks} 分段</span>
          </span>
          {!isBuiltIn && (
            <span className="block truncate">
              {bound.size > 0 ? `绑定：${[...bound].join('、')}` : '全局可见（未绑定数据源）'}
            </span>
          )}
        </span>
      </button>
      {!isBuiltIn && (
        <span className="absolute top-1.5 right-3 flex opacity-0 transition-opacity group-focus-within:opacity-100 group-hover:opacity-100">
          <IconButton icon={Link2} label="绑定数据源" of={base.name} onClick={onBind} />
          <IconButton icon={Trash2} label="删除知识库" of={base.name} onClick={onDelete} />
        </span>
      )}
    </li>
  )
}
