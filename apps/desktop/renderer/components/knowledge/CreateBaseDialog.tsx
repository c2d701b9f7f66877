import { Button } from '@lumet/ui/controls/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@lumet/ui/controls/Dialog'
import { Input } from '@lumet/ui/controls/Input'
import { useSetAtom } from 'jotai'
import { useState } from 'react'
import { toast } from 'sonner'
import { selectedKbBaseIdAtom } from '@/atoms/knowledge-base'
import { Field } from './Field'
import { useKbChange } from './use-kb-change'

export interface CreateBaseDialogProps {
  isOpen: boolean
  onClose: () => void
}

/** Keeps what was typed while it is closed. */
export function CreateBaseDialog({ isOpen, onClose }: CreateBaseDialogProps) {
  const select = useSetAtom(selectedKbBaseIdAtom)
  const { isBusy, change } = useKbChange()
  const [name, setName] = useState('')
  const [description, setDescription] = useState('')

  const create = async () => {
    if (!name.trim()) return void toast.error('请填写名称')
    const args = { name: name.trim(), description: description.trim() }
    const made = await change<{ base_id?: string }>('kb_create_base', args, () => '知识库已创建')
    if (!made) return
    if (made.base_id) select(made.base_id)
    setName('')
    setDescription('')
    onClose()
  }
  return (
    <Dialog open={isOpen} onOpenChange={(open) => !open && onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle className="text-base">新建知识库</DialogTitle>
          <DialogDescription>一个库对应一个主题，例如「指标口径」「运维手册」。</DialogDescription>
        </DialogHeader>
        <form
          className="flex flex-col gap-4"
          onSubmit={(event) => {
            event.preventDefault()
            if (!isBusy) void create()
          }}
        >
          <Field label="名称">
            <Input
              value={name}
              placeholder="例如：电商业务口径"
              onChange={(event) => setName(event.target.value)}
            />
          </Field>
          <Field label="描述（可选）">
            <Input
              value={description}
              placeholder="这个库放什么内容"
              onChange={(event) => setDescription(event.target.value)}
            />
          </Field>
          <DialogFooter>
            <Button type="button" variant="secondary" onClick={onClose}>
              取消
            </Button>
            <Button type="submit" disabled={isBusy}>
              创建
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
