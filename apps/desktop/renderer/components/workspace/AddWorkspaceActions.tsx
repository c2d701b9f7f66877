/*
 * Pairs a back button with a submit button for the form around it. The submit button has no click
 * handler, so the work is done by that form's onSubmit; isBusy disables both buttons.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { useTranslation } from 'react-i18next'

interface AddWorkspaceActionsProps {
  label: string
  busyLabel: string
  isBusy: boolean
  /**
   * Only matters while idle, because isBusy alone already disables the submit button.
   */
  canSubmit: boolean
  onBack: () => void
}

/** The buttons at the foot of a form. */
export function AddWorkspaceActions({
  label,
  busyLabel,
  isBusy,
  canSubmit,
  onBack,
}: AddWorkspaceActionsProps) {
  const { t } = useTranslation()
  return (
    <div className="flex justify-between gap-2 pt-1">
      <Button type="button" variant="ghost" disabled={isBusy} onClick={onBack}>
        {t('common.back')}
      </Button>
      <Button type="submit" disabled={isBusy || !canSubmit}>
        {isBusy && <Spinner />}
        {isBusy ? busyLabel : label}
      </Button>
    </div>
  )
}
