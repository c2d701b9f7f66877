/*
 * Lists the data sources it is given and writes the user's choice to a shared atom. A row or the
 * add button sets `dataSourceSelectionAtom` and then goes to `route`, where the page for that
 * choice is shown. The records come from the caller, so the panel loads nothing but the stored
 * cloud credentials, which it reads to colour the cloud button. While `dataSources` is undefined,
 * neither the count nor the empty page appears, so loading is not mistaken for having none.
 */
import { Button } from '@lumet/ui/controls/Button'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { cn } from '@lumet/ui/lib/cn'
import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { useAtom } from 'jotai'
import { Cloud, Database, Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { dataSourceSelectionAtom } from '@/atoms/data-sources'
import { navigatorRowClass } from '@/components/entity-list/navigator-row'
import { EmptyPage } from '@/components/ui/EmptyPage'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { bringIntoView } from '@/lib/bring-into-view'
import type { ViewRoute } from '@/navigation/compound-route'
import { navigate, routes } from '@/navigation/navigate'
import { CLOUD_CREDENTIALS_TITLE, CloudCredentialsDialog } from './CloudCredentialsDialog'
import { shortPlace } from '@lumet/shared/warehouse/short-place'

export interface DataSourcesListPanelProps {
  /** Undefined while they load. */
  dataSources: TavrelDataSourceRecord[] | undefined
  /**
   * Also picks the text of the empty page: without the button it uses `dataSources.noDataSources`
   * in place of `dataSources.empty`.
   */
  showAddButton?: boolean
  title?: string
  /** The view that shows what is chosen. */
  route?: ViewRoute
  /** The one in use, or null, where the view has one of its own. */
  currentId?: string | null
}

/**
 * Opens the cloud credentials and takes the accent colour once an access key id is stored.
 */
function CloudButton() {
  const [isOpen, setIsOpen] = useState(false)
  const [hasKey, setHasKey] = useState(false)
  // Depends on `isOpen`, so it reads at mount and again at each opening and closing of the dialog.
  // The read at closing is what lets the colour follow a key that was just saved or removed. A
  // failed read is only logged and leaves the colour as it was.
  useEffect(() => {
    window.desktopApi
      .getCloudCredentials()
      .then((stored) => setHasKey(Boolean(stored?.accessKeyId)))
      .catch((error: unknown) => console.error('Failed to read the cloud access key:', error))
  }, [isOpen])
  return (
    <>
      <IconButton
        icon={Cloud}
        label={CLOUD_CREDENTIALS_TITLE}
        lang="zh-CN"
        className={cn(hasKey && 'text-accent-text hover:text-accent-text')}
        onClick={() => setIsOpen(true)}
      />
      {isOpen && <CloudCredentialsDialog onClose={() => setIsOpen(false)} />}
    </>
  )
}

export function DataSourcesListPanel({
  dataSources,
  showAddButton = true,
  title,
  route = routes.view.dataSources(),
  currentId,
}: DataSourcesListPanelProps) {
  const { t } = useTranslation()
  const [selection, setSelection] = useAtom(dataSourceSelectionAtom)
  // Only an undefined `currentId` falls back to the shared selection; null is kept and marks no
  // row. With the selection at `{ mode: 'view', id: 'a' }`, leaving out `currentId` marks row a,
  // passing 'b' marks row b, and passing null marks none. In the mode 'new' the selection has no
  // id, so again none is marked.
  const selectedId = currentId === undefined && 'id' in selection ? selection.id : currentId
  const select = (next: typeof selection) => {
    setSelection(next)
    // A narrow window goes on from the list to the page.
    navigate(route)
  }
  return (
    <div className="flex h-full min-h-0 flex-col">
      {title && <PanelHeader title={title} />}
      <div className="flex flex-wrap items-center justify-end gap-1 pr-3 pb-2 pl-4">
        <span lang="zh-CN" className="mr-auto text-xs whitespace-nowrap text-muted-foreground">
          {dataSources && dataSources.length > 0 && `${dataSources.length} 个数据源`}
        </span>
        <CloudButton />
        {showAddButton && (
          <Button variant="ghost" size="sm" onClick={() => select({ mode: 'new' })}>
            <Plus />
            {t('dataSources.add')}
          </Button>
        )}
      </div>
      {dataSources?.length === 0 && (
        <EmptyPage icon={<Database />}>
          {t(showAddButton ? 'dataSources.empty' : 'dataSources.noDataSources')}
        </EmptyPage>
      )}
      <ul className="min-h-0 flex-1 overflow-y-auto pb-2 empty:hidden">
        {dataSources?.map(({ id, ...source }) => (
          <li key={id}>
            <button
              type="button"
              ref={id === selectedId ? bringIntoView : undefined}
              aria-current={id === selectedId || undefined}
              onClick={() => select({ mode: 'view', id })}
              className={navigatorRowClass(id === selectedId, 'items-center gap-3')}
            >
              <span className="grid size-8 shrink-0 place-items-center rounded-md bg-foreground/5 text-muted-foreground">
                <Database className="size-4" />
              </span>
              <span className="min-w-0">
                <span className="block truncate text-sm font-medium">{source.name}</span>
                <span className="block truncate text-xs text-muted-foreground">
                  {shortPlace({ id, ...source }, dataSources)}
                </span>
              </span>
            </button>
          </li>
        ))}
      </ul>
    </div>
  )
}
