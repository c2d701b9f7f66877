import { Button } from '@lumet/ui/controls/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
} from '@lumet/ui/controls/Dialog'
import { useAtom, useAtomValue } from 'jotai'
import { Trans, useTranslation } from 'react-i18next'
import { automationsAtom, automationsToDeleteAtom } from '@/atoms/automations'
import { useAppShellContext } from '@/contexts/app-shell-context'

/** Asks once, for however many. */
export function DeleteAutomationsDialog() {
  const { t } = useTranslation()
  const { automations } = useAppShellContext()
  const [ids, setIds] = useAtom(automationsToDeleteAtom)
  const items = useAtomValue(automationsAtom).filter(({ id }) => ids.includes(id))
  if (items.length === 0) return null
  const name = items.map((item) => item.name).join(', ')
  return (
    <Dialog open onOpenChange={() => setIds([])}>
      <DialogContent showCloseButton={false}>
        <DialogTitle className="text-base">
          {items.length === 1
            ? t('dialog.deleteAutomation.title')
            : t('automations.confirmBatchDelete', { count: items.length })}
        </DialogTitle>
        <DialogDescription className="wrap-anywhere">
          <Trans
            t={t}
            i18nKey="dialog.deleteAutomation.description"
            values={{ name }}
            components={{ strong: <strong /> }}
            tOptions={{ interpolation: { escapeValue: false } }}
          />
        </DialogDescription>
        <DialogFooter>
          <Button variant="secondary" onClick={() => setIds([])}>
            {t('common.cancel')}
          </Button>
          <Button variant="destructive" onClick={() => void automations.delete(items.map(({ id }) => id))}>
            {t('common.delete')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
