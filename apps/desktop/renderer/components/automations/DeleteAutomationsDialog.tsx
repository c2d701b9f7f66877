/*
 * Shows one confirmation for the automations whose ids wait in `automationsToDeleteAtom`, so other
 * code opens it by filling that atom. The ids are matched against the current list, and the
 * matches give the wording, the names and what gets deleted. Cancelling empties the atom, which
 * closes the dialog.
 */
import { useAtom, useAtomValue } from 'jotai'
import { Trans, useTranslation } from 'react-i18next'
import { automationsAtom, automationsToDeleteAtom } from '@/atoms/automations'
import { ConfirmDialog } from '@/components/ui/ConfirmDialog'
import { useAppShellContext } from '@/contexts/app-shell-context'

/** Asks once, for however many. */
export function DeleteAutomationsDialog() {
  const { t } = useTranslation()
  const { automations } = useAppShellContext()
  const [ids, setIds] = useAtom(automationsToDeleteAtom)
  // An id that has left the list drops out here. With ids `a` and `b` waiting and `b` already
  // gone, the dialog speaks of `a` alone and deletes `a` alone.
  const items = useAtomValue(automationsAtom).filter(({ id }) => ids.includes(id))
  if (items.length === 0) return null
  return (
    <ConfirmDialog
      open
      question={
        items.length === 1
          ? t('dialog.deleteAutomation.title')
          : t('automations.confirmBatchDelete', { count: items.length })
      }
      description={
        <Trans
          t={t}
          i18nKey="dialog.deleteAutomation.description"
          values={{ name: items.map((item) => item.name).join(', ') }}
          components={{ strong: <strong /> }}
          tOptions={{ interpolation: { escapeValue: false } }}
        />
      }
      action={t('common.delete')}
      onConfirm={() => void automations.delete(items.map(({ id }) => id))}
      onCancel={() => setIds([])}
    />
  )
}
