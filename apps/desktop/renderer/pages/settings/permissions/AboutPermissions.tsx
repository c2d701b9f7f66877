import { BRAND } from '@lumet/shared/config/branding'
import { Button } from '@lumet/ui/controls/Button'
import { useTranslation } from 'react-i18next'
import { SettingsCard, SettingsCardContent } from '@/components/settings/SettingsCard'
import { SettingsSection } from '@/components/settings/SettingsSection'

const GUIDE = ['quickGuideTools', 'quickGuideCommands', 'quickGuideScopes']

export function AboutPermissions() {
  const { t } = useTranslation()
  const [help] = BRAND.helpMenuLinks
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
          {help && (
            <Button
              variant="link"
              className="h-auto self-start p-0"
              onClick={() => void window.desktopApi.openUrl(help.url)}
            >
              {t('common.learnMore')}
            </Button>
          )}
        </SettingsCardContent>
      </SettingsCard>
    </SettingsSection>
  )
}
