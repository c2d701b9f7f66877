/*
 * Shows the diagnosis of the selected data source, or a request to choose one. Selection and
 * workspace come from atoms and together form the key of Diagnosis.
 */
import { useAtomValue } from 'jotai'
import { Stethoscope } from 'lucide-react'
import { dataSourceSelectionAtom } from '@/atoms/data-sources'
import { diagnosisKey } from '@/atoms/diagnosis-sessions'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { EmptyPage } from '@/components/ui/EmptyPage'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { Diagnosis } from './diagnostics/Diagnosis'

/** Has an agent find out what is wrong with the selected data source. */
export function DbaDiagnosticsPage() {
  const selection = useAtomValue(dataSourceSelectionAtom)
  const workspaceId = useAtomValue(windowWorkspaceIdAtom) ?? ''
  // Not each kind of selection carries an id; this test also narrows the type for the code below.
  if (!('id' in selection)) {
    return (
      <div className="flex h-full flex-col">
        <PanelHeader title="DBA 诊断" titleLang="zh-CN" />
        <EmptyPage icon={<Stethoscope />}>
          <span lang="zh-CN">请从左侧选择一个数据源以开始诊断</span>
        </EmptyPage>
      </div>
    )
  }
  // refresh gets the selection object itself, which can change while the key, and so the mounted
  // Diagnosis, stays the same.
  return (
    <Diagnosis
      key={diagnosisKey(workspaceId, selection.id)}
      workspaceId={workspaceId}
      dataSourceId={selection.id}
      refresh={selection}
    />
  )
}
