import { Button } from '@lumet/ui/controls/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
} from '@lumet/ui/controls/Dialog'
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
import { shortHost } from './short-host'
import { useAddDataSource } from './use-add-data-source'

interface WorkspaceDataSourceMenuProps {
  workspaceId: string
  /** Shown before the data source's name. */
  workspaceName: string
}

const LOOK =
  'flex w-full items-center gap-2.5 rounded-md px-2.5 py-1.5 text-left transition-colors hover:bg-foreground/5 data-[state=open]:bg-foreground/8'

/** Chooses the data source with which the workspace's new chats begin. */
export function WorkspaceDataSourceMenu({ workspaceId, workspaceName }: WorkspaceDataSourceMenuProps) {
  const { t } = useTranslation()
  const refresh = useSetAtom(dataSourceRefreshAtom)
  const records = useDataSources()
  const add = useAddDataSource()
  const bound = useBoundDataSource(workspaceId)
  const [chosen, setChosen] = useState<TavrelDataSourceRecord | null>(null)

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

  const label = (
    <>
      <Database className={cn('size-3.5 shrink-0', bound ? 'text-foreground/70' : 'text-foreground/35')} />
      <span className="min-w-0">
        <span className="block truncate text-sm">{workspaceName}</span>
        <span className="block truncate text-xs text-muted-foreground">
          {bound?.name ?? t('dataSources.notBound')}
        </span>
      </span>
    </>
  )
  if (records?.length === 0) {
    return (
      <button type="button" title={t('dataSources.add')} onClick={add} className={LOOK}>
        {label}
      </button>
    )
  }
  return (
    <>
      <DropdownMenu onOpenChange={(isOpen) => isOpen && refresh((count) => count + 1)}>
        <DropdownMenuTrigger
          aria-label={t('dataSources.switchDataSource')}
          title={bound?.name ?? t('dataSources.notBound')}
          className={LOOK}
        >
          {label}
        </DropdownMenuTrigger>
        <StyledDropdownMenuContent align="start" className="min-w-[200px]">
          {records?.map((record) => (
            <StyledDropdownMenuItem
              key={record.id}
              className={cn(record.id === bound?.id && 'bg-foreground/5')}
              onClick={() => setChosen(record)}
            >
              <Database />
              <span className="min-w-0">
                <span className="block truncate">{record.name}</span>
                <span className="block truncate text-xs text-muted-foreground">{shortHost(record.host)}</span>
              </span>
              {record.id === bound?.id && <span className="ml-auto pl-4">✓</span>}
            </StyledDropdownMenuItem>
          ))}
          {bound && (
            <>
              <StyledDropdownMenuSeparator />
              <StyledDropdownMenuItem
                onClick={() =>
                  void change(
                    () => window.desktopApi.unbindTavrelDataSource(workspaceId),
                    t('dataSources.unbound'),
                  )
                }
              >
                {t('dataSources.unbind')}
              </StyledDropdownMenuItem>
            </>
          )}
        </StyledDropdownMenuContent>
      </DropdownMenu>
      <Dialog open={chosen !== null} onOpenChange={(isOpen) => !isOpen && setChosen(null)}>
        {chosen && (
          <DialogContent>
            <DialogTitle className="text-base">{t('dataSources.switchTitle')}</DialogTitle>
            <DialogDescription>{t('dataSources.switchWarning', { name: chosen.name })}</DialogDescription>
            <DialogFooter>
              <Button variant="secondary" onClick={() => setChosen(null)}>
                {t('common.cancel')}
              </Button>
              <Button
                onClick={() =>
                  void change(
                    () => window.desktopApi.bindTavrelDataSource(workspaceId, chosen.id),
                    t('dataSources.switchSuccess', { name: chosen.name }),
                  )
                }
              >
                {t('common.confirm')}
              </Button>
            </DialogFooter>
          </DialogContent>
        )}
      </Dialog>
    </>
  )
}
