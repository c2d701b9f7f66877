/*
 * A button opens a list of data sources, and picking one there only remembers it. The remembered
 * choice makes the dialog appear, and the binding is sent once that is confirmed, while detaching
 * is sent at once. Both calls go through one helper, which raises the shared refresh counter on
 * success, tells the outcome in a toast and then forgets the choice.
 */
import { Button } from '@lumet/ui/controls/Button'
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
  StyledDropdownMenuSeparator,
} from '@lumet/ui/controls/StyledDropdown'
import { cn } from '@lumet/ui/lib/cn'
import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { useSetAtom } from 'jotai'
import { Database } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { dataSourceRefreshAtom } from '@/atoms/data-sources'
import { useBoundDataSource } from '@/hooks/use-bound-data-source'
import { useDataSources } from '@/hooks/use-data-sources'
import { clearName, shortPlace } from '@lumet/shared/warehouse/short-place'
import { SwitchDataSourceDialog } from './SwitchDataSourceDialog'
import { useAddDataSource } from './use-add-data-source'

/** Its name tells it from others of the same one. */
type Choice = Pick<TavrelDataSourceRecord, 'id' | 'name'>

interface WorkspaceDataSourceMenuProps {
  workspaceId: string
  /** Of the button while no data source is bound. */
  unboundClassName?: string
}

/** Chooses the data source with which the workspace's new chats begin. */
export function WorkspaceDataSourceMenu({ workspaceId, unboundClassName }: WorkspaceDataSourceMenuProps) {
  const { t } = useTranslation()
  const refresh = useSetAtom(dataSourceRefreshAtom)
  const bound = useBoundDataSource(workspaceId)
  // It does two jobs: a choice opens the dialog by giving it a name, and it is what gets bound on
  // confirming. Null closes the dialog.
  const [chosen, setChosen] = useState<Choice | null>(null)

  // The counter is raised only after the work has succeeded, so a failure asks for no new lists
  // and shows the error's message. The choice is cleared in both cases, and only at the end, so
  // the dialog stays until the call is over.
  async function change(work: () => Promise<unknown>, done: string): Promise<void> {
    try {
      await work()
      refresh((count) => count + 1)
      toast.success(done)
    } catch (error) {
      toast.error((error as Error).message)
    }
    setChosen(null)
  }
  const unbind = () =>
    change(() => window.desktopApi.unbindTavrelDataSource(workspaceId), t('dataSources.unbound'))
  const bind = ({ id, name }: Choice) =>
    change(
      () => window.desktopApi.bindTavrelDataSource(workspaceId, id),
      t('dataSources.switchSuccess', { name }),
    )

  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label={t('dataSources.switchDataSource')}
            title={bound?.name ?? t('dataSources.notBound')}
            className={cn('size-6 text-muted-foreground', !bound && unboundClassName)}
          >
            <Database />
          </Button>
        </DropdownMenuTrigger>
        <StyledDropdownMenuContent align="start" className="min-w-[200px]">
          <DataSourceItems bound={bound} onChoose={setChosen} />
          {bound && (
            <>
              <StyledDropdownMenuSeparator />
              <StyledDropdownMenuItem onClick={() => void unbind()}>
                {t('dataSources.unbind')}
              </StyledDropdownMenuItem>
            </>
          )}
        </StyledDropdownMenuContent>
      </DropdownMenu>
      <SwitchDataSourceDialog
        name={chosen?.name}
        onConfirm={() => chosen && void bind(chosen)}
        onClose={() => setChosen(null)}
      />
    </>
  )
}

interface DataSourceItemsProps {
  bound: TavrelDataSourceRecord | null | undefined
  onChoose: (choice: Choice) => void
}

/** Read anew at each opening. */
function DataSourceItems({ bound, onChoose }: DataSourceItemsProps) {
  const { t } = useTranslation()
  const records = useDataSources()
  const add = useAddDataSource()
  // A list that is still undefined is not taken for an empty one: until it has come, the menu
  // shows no rows, rather than an offer to add a first data source.
  if (records?.length === 0) {
    return <StyledDropdownMenuItem onClick={add}>{t('dataSources.empty')}</StyledDropdownMenuItem>
  }
  // The row shows the plain name with its place below, but the choice carries the name that
  // clearName makes, because the dialog and the toast show no place beside it.
  return records?.map((record) => (
    <StyledDropdownMenuItem
      key={record.id}
      className={cn(record.id === bound?.id && 'bg-foreground/5')}
      onClick={() => onChoose({ id: record.id, name: clearName(record, records) })}
    >
      <Database />
      <span className="min-w-0">
        <span className="block truncate">{record.name}</span>
        <span className="block truncate text-xs text-muted-foreground">{shortPlace(record, records)}</span>
      </span>
      {record.id === bound?.id && <span className="ml-auto pl-4">✓</span>}
    </StyledDropdownMenuItem>
  ))
}
