/*
 * Puts the question with the counts of documents and passages that go too, then deletes the base
 * and clears the selection if it was still on it.
 */
import { useSetAtom } from 'jotai'
import { useTranslation } from 'react-i18next'
import { selectedKbBaseIdAtom } from '@/atoms/knowledge-base'
import { ConfirmDialog } from '@/components/ui/ConfirmDialog'
import type { KbBase } from '@/lib/warehouse/kb-tools'
import { useKbChange } from './use-kb-change'

export interface DeleteBaseDialogProps {
  base: KbBase
  onClose: () => void
}

/** Asks before a knowledge base goes with all that it holds. */
export function DeleteBaseDialog({ base, onClose }: DeleteBaseDialogProps) {
  const { t } = useTranslation()
  const select = useSetAtom(selectedKbBaseIdAtom)
  const { change } = useKbChange()
  const remove = async () => {
    // Closes before the call, so the question can't be confirmed twice. If the deletion fails, the
    // selection stays as it was.
    onClose()
    const isDone = await change('kb_delete_base', { base_id: base.id }, () => '知识库已删除')
    // The list then selects the first that is left.
    if (isDone) select((selected) => (selected === base.id ? '' : selected))
  }
  return (
    <ConfirmDialog
      open
      questionLang="zh-CN"
      question={`删除知识库「${base.name}」（含 ${base.docs} 个文档、${base.chunks} 个分段）？此操作不可撤销。`}
      action={t('common.delete')}
      onConfirm={() => void remove()}
      onCancel={onClose}
    />
  )
}
