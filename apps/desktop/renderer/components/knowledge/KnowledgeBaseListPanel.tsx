/*
 * Shows the knowledge bases with a count, a button to refresh and one to create. It also owns the
 * dialogs that act on a base: a row reports what was pressed, the base is remembered here, and its
 * dialog is shown for as long as it is set. An error takes the place of the list, and the hint
 * that there are none waits until loading has ended.
 */
import { Button } from '@lumet/ui/controls/Button'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { cn } from '@lumet/ui/lib/cn'
import { Plus, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useDataSources } from '@/hooks/use-data-sources'
import type { KbBase } from '@/lib/warehouse/kb-tools'
import { navigate, routes } from '@/navigation/navigate'
import { BaseRow } from './BaseRow'
import { BindBaseDialog } from './BindBaseDialog'
import { CreateBaseDialog } from './CreateBaseDialog'
import { DeleteBaseDialog } from './DeleteBaseDialog'
import { useKbBases } from './use-kb-bases'

/** The list beside the page of a knowledge base. */
export function KnowledgeBaseListPanel() {
  const { bases, error, isLoading, selectedId, select, refresh } = useKbBases()
  const dataSources = useDataSources()
  // Stays undefined until the data sources are there. An empty map would make the rows call every
  // bound source deleted.
  const sourceNames = dataSources && new Map(dataSources.map(({ id, name }) => [id, name]))
  // This dialog stays mounted and is merely told that it is closed, as it keeps what was typed.
  const [isCreating, setIsCreating] = useState(false)
  // The base as it was when its button was pressed. The dialog gets the current one from the list
  // by its id, and this one just when the list no longer has it. The id is also the dialog's key,
  // so ticks made for one base don't pass to another.
  const [bound, setBound] = useState<KbBase>()
  // Used as it was when pressed, so the counts in the question are those of that moment.
  const [deleted, setDeleted] = useState<KbBase>()
  return (
    <div lang="zh-CN" className="flex min-h-0 flex-1 flex-col">
      <div className="flex items-center justify-between pr-3 pb-2 pl-4">
        <span className="text-xs text-muted-foreground">
          {isLoading ? '加载中...' : `${bases.length} 个知识库`}
        </span>
        <IconButton
          icon={RefreshCw}
          label="刷新知识库列表"
          disabled={isLoading}
          className={cn(isLoading && '[&_svg]:animate-spin')}
          onClick={refresh}
        />
      </div>
      {error !== undefined ? (
        <p role="alert" className="flex-1 px-4 text-sm wrap-anywhere text-destructive-text">
          {error}
        </p>
      ) : bases.length === 0 && !isLoading ? (
        <p className="grid flex-1 place-items-center px-6 text-center text-sm text-muted-foreground">
          还没有知识库，点下方「新建知识库」
        </p>
      ) : (
        <ul className="min-h-0 flex-1 overflow-y-auto pb-2">
          {bases.map((base) => (
            <BaseRow
              key={base.id}
              base={base}
              isSelected={base.id === selectedId}
              sourceNames={sourceNames}
              onSelect={() => {
                // Selected first, so that the page already shows this base when it opens.
                select(base.id)
                // A narrow window goes on from the list to the page.
                navigate(routes.view.knowledgeBase())
              }}
              onBind={() => setBound(base)}
              onDelete={() => setDeleted(base)}
            />
          ))}
        </ul>
      )}
      <div className="border-t border-border p-2">
        <Button variant="ghost" className="w-full" onClick={() => setIsCreating(true)}>
          <Plus />
          新建知识库
        </Button>
      </div>
      <CreateBaseDialog isOpen={isCreating} onClose={() => setIsCreating(false)} />
      {bound && (
        <BindBaseDialog
          key={bound.id}
          base={bases.find(({ id }) => id === bound.id) ?? bound}
          // It may end saving when that of another one is open.
          onClose={() => setBound((shown) => (shown === bound ? undefined : shown))}
        />
      )}
      {deleted && <DeleteBaseDialog base={deleted} onClose={() => setDeleted(undefined)} />}
    </div>
  )
}
