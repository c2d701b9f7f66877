/*
 * Draws the foot of a settings card: the error of the last save, then the buttons to reset and to
 * save. It keeps no state, so the caller has to track changes, run the save and pass its outcome
 * back in.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { useTranslation } from 'react-i18next'
import { SettingsCardFooter } from './SettingsCard'

export interface SaveFooterProps {
  /**
   * Holds back only saving. Reset stays usable without changes, and is blocked just while a save
   * runs.
   */
  isDirty: boolean
  isSaving: boolean
  /** Why the last attempt failed. */
  error?: string
  onSave: () => void
  onReset: () => void
}

/** Ends a card whose fields are saved together. */
export function SaveFooter({ isDirty, isSaving, error, onSave, onReset }: SaveFooterProps) {
  const { t } = useTranslation()
  return (
    <SettingsCardFooter>
      {error && (
        <p role="alert" className="mr-auto text-sm wrap-anywhere text-destructive-text">
          {error}
        </p>
      )}
      <Button variant="ghost" size="sm" disabled={isSaving} onClick={onReset}>
        {t('common.reset')}
      </Button>
      <Button size="sm" disabled={!isDirty || isSaving} onClick={onSave}>
        {isSaving && <Spinner />}
        {t(isSaving ? 'common.saving' : 'common.save')}
      </Button>
    </SettingsCardFooter>
  )
}
