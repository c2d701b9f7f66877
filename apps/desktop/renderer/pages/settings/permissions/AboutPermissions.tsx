/*
 * Renders a fixed help section on permissions: two paragraphs, a short guide as a bulleted list,
 * and a link component for further reading. All its text comes from translations, and it takes no
 * props and keeps no state.
 */
import { useTranslation } from 'react-i18next'
import { LearnMore } from '@/components/settings/LearnMore'
import { SettingsCard, SettingsCardContent } from '@/components/settings/SettingsCard'
import { SettingsSection } from '@/components/settings/SettingsSection'

/**
 * Endings of translation keys under `settings.permissions`, in display order. They double as React
 * keys, so each must be unique.
 */
const GUIDE = ['quickGuideTools', 'quickGuideCommands', 'quickGuideScopes']

export function AboutPermissions() {
  const { t } = useTranslation()
  return (
    <SettingsSection title={t('settings.permissions.aboutPermissions')}>
      <SettingsCard>
        <SettingsCardContent className="flex flex-col gap-3 text-sm">
          <p>{t('settings.permissions.cliAlignedIntro')}</p>
          <p>{t('settings.permissions.cliAlignedFormat')}</p>
          <div className="rounded-lg border bg-foreground/2 px-3 py-2.5">
            <p className="font-medium">{t('settings.permissions.quickGuideTitle')}</p>
            <ul className="mt-1 list-disc pl-4 text-muted-foreground">
              {GUIDE.map((line) => (
                <li key={line}>{t(`settings.permissions.${line}`)}</li>
              ))}
            </ul>
          </div>
          <LearnMore feature="permissions" />
        </SettingsCardContent>
      </SettingsCard>
    </SettingsSection>
  )
}
