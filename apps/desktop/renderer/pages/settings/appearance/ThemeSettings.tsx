import type { FontFamily, PresetTheme, ThemeMode } from '@lumet/shared/config/appearance/themes'
import { LANGUAGES } from '@lumet/shared/i18n/languages'
import { Monitor, Moon, Sun } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsMenuSelectRow } from '@/components/settings/SettingsMenuSelect'
import { SettingsRow } from '@/components/settings/SettingsRow'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsSegmentedControl } from '@/components/settings/SettingsSegmentedControl'
import { useTheme } from '@/contexts/theme/theme-context'
import { toThemeOptions } from './theme-options'

const LANGUAGE_OPTIONS = Object.entries(LANGUAGES).map(([value, { nativeName }]) => ({
  value,
  label: nativeName,
}))

export function ThemeSettings({ themes }: { themes: PresetTheme[] }) {
  const { t, i18n } = useTranslation()
  const { mode, setMode, colorTheme, setColorTheme, font, setFont, ...theme } = useTheme()
  return (
    <SettingsSection title={t('settings.appearance.defaultTheme')}>
      <SettingsCard>
        <SettingsRow label={t('settings.appearance.mode')}>
          <SettingsSegmentedControl<ThemeMode>
            aria-label={t('settings.appearance.mode')}
            value={mode}
            onValueChange={setMode}
            options={[
              { value: 'system', label: t('settings.appearance.system'), icon: <Monitor /> },
              { value: 'light', label: t('settings.appearance.light'), icon: <Sun /> },
              { value: 'dark', label: t('settings.appearance.dark'), icon: <Moon /> },
            ]}
          />
        </SettingsRow>
        <SettingsMenuSelectRow
          label={t('settings.appearance.colorTheme')}
          value={colorTheme}
          onValueChange={setColorTheme}
          options={toThemeOptions(t('settings.appearance.useDefault'), themes)}
        />
        <SettingsRow label={t('settings.appearance.font')}>
          <SettingsSegmentedControl<FontFamily>
            aria-label={t('settings.appearance.font')}
            value={font}
            onValueChange={setFont}
            options={[
              { value: 'inter', label: t('settings.appearance.fontInter') },
              { value: 'system', label: t('settings.appearance.fontSystem') },
            ]}
          />
        </SettingsRow>
        <SettingsMenuSelectRow
          label={t('settings.appearance.language')}
          value={i18n.resolvedLanguage ?? i18n.language}
          onValueChange={(language) => void i18n.changeLanguage(language)}
          options={LANGUAGE_OPTIONS}
        />
      </SettingsCard>
      {theme.themeLoadError && (
        <p className="px-1 text-sm text-info-text">
          {t('settings.appearance.themeWarning')} {theme.themeLoadError} (
          {t(
            theme.themeResolvedFrom === 'fallback'
              ? 'settings.appearance.usingBundledFallback'
              : 'settings.appearance.usingDefaultTheme',
          )}
          )
        </p>
      )}
    </SettingsSection>
  )
}
