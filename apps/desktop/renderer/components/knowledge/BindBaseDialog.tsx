import { useState } from 'react'
import { FormDialog } from '@/components/warehouse/FormDialog'
import { clearName } from '@lumet/shared/warehouse/short-place'
import { useDataSources } from '@/hooks/use-data-sources'
import type { KbBase } from '@/lib/warehouse/kb-tools'
import { useKbChange } from './use-kb-change'

export interface BindBaseDialogProps {
  /** As it is now: somebody else may bind it meanwhile. */
  base: KbBase
  onClose: () => void
}

/** Chooses the data sources whose chats may search a knowledge base. */
export function BindBaseDialog({ base, onClose }: BindBaseDialogProps) {
  const dataSources = useDataSources()
  const { isBusy, change } = useKbChange()
  const [toggled, setToggled] = useState<ReadonlyMap<string, boolean>>(new Map())
  const stored = base.datasource_keys ?? []
  const isBound = (id: string) => toggled.get(id) ?? stored.includes(id)

  const save = async () => {
    // One that is gone can't be unticked, and would hide the base from every chat. No list may only mean a failed load.
    const chosen = dataSources?.length ? dataSources.map(({ id }) => id).filter(isBound) : stored
    const args = { base_id: base.id, datasource_keys: chosen }
    const describe = () => (chosen.length > 0 ? `已绑定 ${chosen.length} 个数据源` : '已改为全局可见')
    if (await change('kb_set_base_datasource_keys', args, describe)) onClose()
  }
  return (
    <FormDialog
      title="绑定数据源"
      description={`绑定后，只有这些数据源的会话能检索到「${base.name}」；不勾选则所有会话可见。`}
      action="保存"
      canSubmit={!isBusy}
      onSubmit={() => void save()}
      onClose={onClose}
    >
      {dataSources?.length === 0 && (
        <p className="py-4 text-center text-muted-foreground">还没有数据源，请先在「数据源」中添加</p>
      )}
      <div className="-mx-2 flex max-h-72 flex-col overflow-y-auto">
        {dataSources?.map(({ id, ...source }) => (
          <label key={id} className="flex items-center gap-2.5 rounded-md px-2 py-1.5 hover:bg-foreground/4">
            <input
              type="checkbox"
              checked={isBound(id)}
              onChange={({ target }) => setToggled(new Map(toggled).set(id, target.checked))}
            />
            <span className="truncate">{clearName({ id, ...source }, dataSources)}</span>
          </label>
        ))}
      </div>
    </FormDialog>
  )
}
