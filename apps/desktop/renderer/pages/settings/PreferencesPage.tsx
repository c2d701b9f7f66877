/*
 * Shows a form with facts about the user: two cards of short fields, then free notes.
 * `usePreferencesForm` supplies the form, its path and its errors, and an input sends `change` a
 * patch with its own field alone. The notes can also be edited in a popover that is given the
 * path; when it closes, the form is reloaded to take up what was changed there. The loading view
 * stands in while there is no form, whereas a save error is shown above the fields.
 */
import { useTranslation } from 'react-i18next'
import { EditButton } from '@/components/edit-popover/EditButton'
import { getEditConfig } from '@/components/edit-popover/edit-configs'
import { EditPopover } from '@/components/edit-popover/EditPopover'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsInput } from '@/components/settings/SettingsInput'
import { SettingsLoading } from '@/components/settings/SettingsLoading'
import { SettingsPageFrame } from '@/components/settings/SettingsPageFrame'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsTextarea } from '@/components/settings/SettingsTextarea'
import { usePreferencesForm } from './preferences/use-preferences-form'

/**
 * Pairs the title key of a card with its form fields. The field names also build the text keys:
 * `city` leads to `settings.preferences.city`, `cityDesc` and `cityPlaceholder`, so a new field
 * needs all three texts. `as const` keeps the names literal, so that `form[field]` can be
 * type-checked.
 */
const LINES = [
  ['settings.preferences.basicInfo', ['name', 'timezone']],
  ['settings.preferences.location', ['city', 'country']],
] as const

/** Who the user is, for the agent. */
export function PreferencesPage() {
  const { t } = useTranslation()
  const { form, path, loadError, saveError, reload, change } = usePreferencesForm()
  // Without a `path` the notes lose their edit button, but the text area remains usable.
  return (
    <SettingsPageFrame page="preferences">
      {!form && <SettingsLoading error={loadError} onRetry={reload} />}
      {saveError && (
        <p role="alert" className="text-sm text-destructive-text">
          {t('toast.settingNotSaved')}: {saveError}
        </p>
      )}
      {form &&
        LINES.map(([titleKey, fields]) => (
          <SettingsSection key={titleKey} title={t(titleKey)} description={t(`${titleKey}Desc`)}>
            <SettingsCard>
              {fields.map((field) => (
                <SettingsInput
                  key={field}
                  inCard
                  label={t(`settings.preferences.${field}`)}
                  description={t(`settings.preferences.${field}Desc`)}
                  placeholder={t(`settings.preferences.${field}Placeholder`)}
                  value={form[field]}
                  onChange={(text) => change({ [field]: text })}
                />
              ))}
            </SettingsCard>
          </SettingsSection>
        ))}
      {form && (
        <SettingsSection
          title={t('settings.preferences.notes')}
          description={t('settings.preferences.notesDesc')}
          action={
            path && (
              <EditPopover
                {...getEditConfig('preferences-notes', path, t)}
                trigger={<EditButton of={t('settings.preferences.notes')} />}
                onOpenChange={(isOpen) => !isOpen && reload()}
              />
            )
          }
        >
          <SettingsCard divided={false}>
            <SettingsTextarea
              inCard
              rows={5}
              placeholder={t('settings.preferences.notesPlaceholder')}
              value={form.notes}
              onChange={(notes) => change({ notes })}
            />
          </SettingsCard>
        </SettingsSection>
      )}
    </SettingsPageFrame>
  )
}
