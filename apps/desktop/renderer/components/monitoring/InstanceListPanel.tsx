/*
 * Lists the cloud database instances and lets the user pick the one to monitor. The instances, the
 * error and the loading flags come from useCloudInstances, and its reload function is shared by
 * the refresh button, the retry after a reconnect and the saving of credentials. The selection is
 * kept in an atom, and choosing a row also navigates to the monitoring page. When there is neither
 * a key nor an instance, an empty screen offers to add a data source or enter the key.
 */
import { Button } from '@lumet/ui/controls/Button'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { cn } from '@lumet/ui/lib/cn'
import { useAtom } from 'jotai'
import { Cloud, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { selectedMonitoringInstanceAtom, type CloudInstance } from '@/atoms/monitoring'
import { EntityListEmptyScreen } from '@/components/entity-list/EntityListEmptyScreen'
import { navigatorRowClass } from '@/components/entity-list/navigator-row'
import {
  CLOUD_CREDENTIALS_TITLE,
  CloudCredentialsDialog,
} from '@/components/warehouse/CloudCredentialsDialog'
import { useAddDataSource } from '@/components/warehouse/use-add-data-source'
import { useRetryOnReconnect } from '@/hooks/use-retry-on-reconnect'
import { bringIntoView } from '@/lib/bring-into-view'
import { navigate, routes } from '@/navigation/navigate'
import { useCloudInstances } from './use-cloud-instances'

/** The list beside the monitoring of one instance. */
export function InstanceListPanel() {
  const { t } = useTranslation()
  const { instances, hasKey, error, isLoading, isLoaded, reload } = useCloudInstances()
  // The first argument is true just while a load has failed, so a list that loaded well asks for
  // no retry.
  useRetryOnReconnect(error !== undefined, reload)
  // Held in an atom and not in local state, so the choice outlives this panel and other components
  // can read it.
  const [selected, select] = useAtom(selectedMonitoringInstanceAtom)
  const [isKeyOpen, setIsKeyOpen] = useState(false)
  const addDataSource = useAddDataSource()
  // Built once because both returns below place it. It is false while closed, which React renders
  // as nothing, and saving a key reloads the list.
  const keyDialog = isKeyOpen && (
    <CloudCredentialsDialog onClose={() => setIsKeyOpen(false)} onSaved={reload} />
  )
  // The cloud's key alone brings no instance: they are the databases that the user has connected.
  if (!hasKey && instances.length === 0 && error === undefined && isLoaded && !isLoading) {
    // Reached only after a finished load, so this screen doesn't flash up before the first answer.
    // A failed load goes to the alert below, and a user with a key but no instances gets the plain
    // "暂无实例" there.
    return (
      <>
        <EntityListEmptyScreen icon={<Cloud />} title={t('monitoring.needsSource')}>
          <Button onClick={addDataSource}>{t('dataSources.add')}</Button>
          <Button variant="outline" lang="zh-CN" onClick={() => setIsKeyOpen(true)}>
            配置 AK/SK
          </Button>
        </EntityListEmptyScreen>
        {keyDialog}
      </>
    )
  }
  // An error takes the place of the list even if instances are present. During a load an empty
  // list is drawn as such, without claiming that there are none, and the line above shows "加载中..."
  // in place of a count such as "3 个实例".
  return (
    <div lang="zh-CN" className="flex min-h-0 flex-1 flex-col">
      <div className="flex items-center gap-1 pr-3 pb-2 pl-4">
        <span className="mr-auto text-xs text-muted-foreground">
          {isLoading ? '加载中...' : instances.length > 0 && `${instances.length} 个实例`}
        </span>
        <IconButton
          icon={Cloud}
          label={CLOUD_CREDENTIALS_TITLE}
          className={cn(hasKey && 'text-accent-text hover:text-accent-text')}
          onClick={() => setIsKeyOpen(true)}
        />
        <IconButton
          icon={RefreshCw}
          label="刷新实例列表"
          disabled={isLoading}
          className={cn(isLoading && '[&_svg]:animate-spin')}
          onClick={reload}
        />
      </div>
      {error !== undefined ? (
        <p role="alert" className="px-4 text-sm wrap-anywhere text-destructive-text">
          {error}
        </p>
      ) : instances.length === 0 && !isLoading ? (
        <p className="grid flex-1 place-items-center pb-16 text-sm text-muted-foreground">暂无实例</p>
      ) : (
        <ul className="min-h-0 flex-1 overflow-y-auto pb-2">
          {instances.map((instance) => (
            <InstanceRow
              key={instance.DBInstanceId}
              instance={instance}
              isSelected={instance.DBInstanceId === selected?.DBInstanceId}
              onSelect={() => {
                // Selected before navigating, so that the page finds the new instance when it
                // opens.
                select(instance)
                // A narrow window goes on from the list to the page.
                navigate(routes.view.monitoring())
              }}
            />
          ))}
        </ul>
      )}
      {keyDialog}
    </div>
  )
}

interface InstanceRowProps {
  instance: CloudInstance
  /**
   * Decided by comparing DBInstanceId and not the objects, so the mark survives a reload that
   * brings new objects for the same instances.
   */
  isSelected: boolean
  onSelect: () => void
}

/**
 * One entry of the list, with the description and id on the left and the status and engine version
 * on the right. An empty description gives way to the id.
 */
function InstanceRow({ instance, isSelected, onSelect }: InstanceRowProps) {
  const { DBInstanceId: id, DBInstanceStatus: status } = instance
  // The ref is set on the selected row alone. As bringIntoView is an imported function that stays
  // the same, React calls it when a row becomes the selected one and not on each render. Without a
  // region the second line is just the id, with no dangling separator. The version is cut at its
  // first space, so "7.1 build 3" reads "7.1", and a missing version leaves the line empty.
  return (
    <li>
      <button
        type="button"
        ref={isSelected ? bringIntoView : undefined}
        aria-current={isSelected || undefined}
        onClick={onSelect}
        className={navigatorRowClass(isSelected, 'items-center gap-3 text-xs text-muted-foreground')}
      >
        <span className="min-w-0 flex-1">
          {/* The end of a long one may be all that tells it from another. */}
          <span className="line-clamp-3 text-sm font-medium wrap-anywhere text-foreground">
            {instance.DBInstanceDescription || id}
          </span>
          <span className="block truncate">{[id, instance.RegionId].filter(Boolean).join(' · ')}</span>
        </span>
        <span className="shrink-0 text-right">
          <span className={cn('block', status === 'Running' && 'text-success-text')}>{status}</span>
          {/* What the database was built with stands on the instance's own page. */}
          <span className="block">{instance.EngineVersion?.split(' ')[0]}</span>
        </span>
      </button>
    </li>
  )
}
