/*
 * Asks for the name and description of a new knowledge base, creates it and selects it. The typed
 * values are cleared and the dialog closed after a success, provided that they are still the ones
 * that were sent.
 */
import { Input } from '@lumet/ui/controls/Input'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useSetAtom } from 'jotai'
import { useState } from 'react'
import { toast } from 'sonner'
import { selectedKbBaseIdAtom } from '@/atoms/knowledge-base'
import { FormDialog } from '@/components/warehouse/FormDialog'
import { Field } from './Field'
import { useKbChange } from './use-kb-change'

export interface CreateBaseDialogProps {
  isOpen: boolean
  onClose: () => void
}

/**
 * Both the first state and the one after a success.
 */
const NOTHING = { name: '', description: '' }

/** Keeps what was typed while it is closed. */
export function CreateBaseDialog({ isOpen, onClose }: CreateBaseDialogProps) {
  const select = useSetAtom(selectedKbBaseIdAtom)
  const { isBusy, change } = useKbChange()
  const [typed, setTyped] = useState(NOTHING)
  // Reads the state of the latest render, which create can't see after its wait.
  const { getNewest } = useStableCallbacks({ getNewest: () => typed })

  const create = async () => {
    const args = { name: typed.name.trim(), description: typed.description.trim() }
    // A name of mere spaces is empty after the trim and is refused here, before any call.
    if (!args.name) return void toast.error('请填写名称')
    const made = await change<{ base_id?: string }>('kb_create_base', args, () => '知识库已创建')
    if (!made) return
    // Comes before the check below: the new base is selected even if the user has typed on and the
    // dialog stays open.
    if (made.base_id) select(made.base_id)
    // The next one may be begun by then.
    if (getNewest() !== typed) return
    setTyped(NOTHING)
    onClose()
  }
  return (
    <FormDialog
      isOpen={isOpen}
      title="新建知识库"
      description="一个库对应一个主题，例如「指标口径」「运维手册」。"
      action="创建"
      canSubmit={!isBusy}
      onSubmit={() => void create()}
      onClose={onClose}
    >
      <Field label="名称">
        <Input
          value={typed.name}
          placeholder="例如：电商业务口径"
          onChange={(event) => setTyped({ ...typed, name: event.target.value })}
        />
      </Field>
      <Field label="描述（可选）">
        <Input
          value={typed.description}
          placeholder="这个库放什么内容"
          onChange={(event) => setTyped({ ...typed, description: event.target.value })}
        />
      </Field>
    </FormDialog>
  )
}
