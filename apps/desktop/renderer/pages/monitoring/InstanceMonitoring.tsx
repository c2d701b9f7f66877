/*
 * Shows one cloud instance: its running state above, its metric charts below. The two are loaded
 * by separate hooks, each with its own time, loading flag and failure, so one can fail while the
 * other is still shown. Tab, time range and number of columns belong to the parent. The controls
 * send a changed copy up, and the new tab and range come back down into the metrics hook.
 */
import { Button } from '@lumet/ui/controls/Button'
import { LayoutGrid, TrendingUp } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { CloudInstance } from '@/atoms/monitoring'
import { MetricCharts } from '@/components/monitoring/MetricCharts'
import type { MetricTab } from '@/components/monitoring/metrics'
import { RunningState } from '@/components/monitoring/RunningState'
import { describeMoment, describeRange, type TimeRange } from '@/components/monitoring/time-range'
import { TimeRangeControl } from '@/components/monitoring/TimeRangeControl'
import { useDiagnosis } from '@/components/monitoring/use-diagnosis'
import { useInstanceMetrics } from '@/components/monitoring/use-instance-metrics'
import { SettingsSegmentedControl } from '@/components/settings/SettingsSegmentedControl'
import { HeaderMenu } from '@/components/ui/HeaderMenu'
import { LoadingLine } from '@/components/warehouse/LoadingLine'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { TitleDetail } from '@/components/ui/TitleDetail'
import { useRenewOld } from '@/hooks/use-renew-old'

/**
 * The value is what `useInstanceMetrics` and `MetricCharts` get as the tab, so it must be a
 * `MetricTab`. Only the label is free to change.
 */
const TABS: { value: MetricTab; label: string }[] = [
  { value: 'instance', label: '实例监控' },
  { value: 'node', label: '节点监控' },
]
/**
 * The segmented control works with strings, so the count stays one in the view, too. It becomes a
 * number only where the charts are drawn: '2' is passed on as 2.
 */
const COLUMNS = ['1', '2', '3'].map((count) => ({ value: count, label: count }))

/**
 * Kept outside the component, so that tab, range and columns can outlive it when it is made anew
 * for another instance.
 */
export interface MonitoringView {
  tab: MetricTab
  range: TimeRange
  columns: string
}

/**
 * What a holder of the view can start from: the instance tab, a range of 30 minutes and two
 * columns.
 */
export const FIRST_VIEW: MonitoringView = { tab: 'instance', range: { minutes: 30 }, columns: '2' }

export interface InstanceMonitoringProps {
  instance: CloudInstance
  view: MonitoringView
  onChangeView: (view: MonitoringView) => void
}

/** Made anew for another instance, of which nothing of this one may be shown. */
export function InstanceMonitoring({ instance, view, onChangeView }: InstanceMonitoringProps) {
  const { t } = useTranslation()
  const { tab, range, columns } = view
  // The parent replaces the whole view, so the fields that didn't change have to go along.
  // Choosing three columns sends the present tab and range with `columns: '3'`.
  const change = (changes: Partial<MonitoringView>) => onChangeView({ ...view, ...changes })
  const id = instance.DBInstanceId
  // While this loads, the charts give way to a loading line. An error is compared with undefined,
  // so even an empty message takes the place of the charts, and they need both the data and the
  // span it covers.
  const metrics = useInstanceMetrics(id, tab, range)
  // A summary that is there goes before the loading flag, so a refresh doesn't hide the running
  // state as long as the hook still holds one. The text about a failure appears only with neither
  // a summary nor a load under way.
  const diagnosis = useDiagnosis(id, instance.DBInstanceStatus)
  // The button renews both halves, but it is disabled by the loading of the metrics alone.
  const refresh = () => {
    metrics.refresh()
    diagnosis.refresh()
  }
  // Each by itself: a state that can't be read any more must not take the charts away whenever the window gets the focus.
  useRenewOld(metrics.at, metrics.renew)
  // The diagnosis is renewed by the same function that the button uses, whereas the metrics have a
  // separate `renew` for this.
  useRenewOld(diagnosis.at, diagnosis.refresh)
  return (
    <div className="flex h-full flex-col">
      <PanelHeader
        title="实例监控"
        titleLang="zh-CN"
        badge={<TitleDetail>{instance.DBInstanceDescription || id}</TitleDetail>}
        actions={<HeaderMenu route="monitoring" />}
      />
      <div lang="zh-CN" className="@container/panel min-h-0 flex-1 overflow-y-auto px-4 pb-4">
        <div className="flex flex-wrap items-center justify-end gap-2 pt-1 pb-3">
          <LayoutGrid className="size-3.5 text-muted-foreground" />
          <SettingsSegmentedControl
            size="sm"
            aria-label={t('monitoring.columns')}
            value={columns}
            options={COLUMNS}
            onValueChange={(next) => change({ columns: next })}
          />
          <TimeRangeControl value={range} onChange={(next) => change({ range: next })} />
          <Button variant="outline" size="sm" disabled={metrics.isLoading} onClick={refresh}>
            刷新
          </Button>
        </div>
        <div className="flex flex-wrap items-baseline gap-2 pb-2">
          <h2 className="text-sm font-semibold">实例运行状态</h2>
          {diagnosis.at && <Moment time={diagnosis.at} />}
        </div>
        {diagnosis.summary ? (
          <RunningState instance={instance} summary={diagnosis.summary} />
        ) : diagnosis.isLoading ? (
          // As high as what comes, so that the charts stay where they are.
          <div className="min-h-99 @2xl/panel:min-h-54">
            <LoadingLine />
          </div>
        ) : (
          <p className="text-sm text-muted-foreground">加载失败,点击刷新重试</p>
        )}
        <div className="flex flex-wrap items-center gap-2 pt-6 pb-3">
          <SettingsSegmentedControl
            size="sm"
            aria-label={t('menu.view')}
            value={tab}
            options={TABS}
            onValueChange={(next) => change({ tab: next })}
          />
          <span className="ml-auto flex items-center gap-1.5 text-xs text-muted-foreground tabular-nums">
            <TrendingUp className="size-3.5" />
            {describeRange(range)}
            {metrics.at && <Moment time={metrics.at} />}
          </span>
        </div>
        {metrics.isLoading ? (
          <LoadingLine />
        ) : metrics.error !== undefined ? (
          <p role="alert" className="text-sm wrap-anywhere text-destructive-text">
            {metrics.error}
          </p>
        ) : (
          metrics.data !== undefined &&
          metrics.span && (
            <MetricCharts answer={metrics.data} span={metrics.span} tab={tab} columns={Number(columns)} />
          )
        )}
      </div>
    </div>
  )
}

/** When the figures were taken. */
function Moment({ time }: { time: number }) {
  // `tabular-nums` gives the digits equal width, so the text doesn't shift as the time changes.
  return <span className="text-xs text-muted-foreground tabular-nums">{describeMoment(time)}</span>
}
