import { useAtomValue } from 'jotai'
import { Gauge } from 'lucide-react'
import { useState } from 'react'
import { selectedMonitoringInstanceAtom } from '@/atoms/monitoring'
import { EmptyPage } from '@/components/ui/EmptyPage'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { FIRST_VIEW, InstanceMonitoring } from './monitoring/InstanceMonitoring'

/** The health and the measurements of the instance that is selected in the list. */
export function MonitoringPage() {
  const instance = useAtomValue(selectedMonitoringInstanceAtom)
  // It stays from one instance to the next.
  const [view, setView] = useState(FIRST_VIEW)
  if (!instance) {
    return (
      <div className="flex h-full flex-col">
        <PanelHeader title="实例监控" titleLang="zh-CN" />
        <EmptyPage icon={<Gauge />}>
          <span lang="zh-CN">请从左侧选择一个实例以查看监控</span>
        </EmptyPage>
      </div>
    )
  }
  return (
    <InstanceMonitoring key={instance.DBInstanceId} instance={instance} view={view} onChangeView={setView} />
  )
}
