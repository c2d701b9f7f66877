/*
 * Renders the general settings as selects and toggles, each bound to one dotted key of the
 * engine's merged values. The two helpers select and toggle read the current value, fall back to a
 * default when it is missing or of the wrong type, and save a change at once, without a save
 * button. The approval mode is the special case: it is read from the global permission mode
 * instead of the snapshot, and that mode is loaded again after a save.
 */
import { mapPermissionModeToOrvan } from '@lumet/shared/dadud/backend/settings/engine-modes'
import { useTranslation } from 'react-i18next'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsSelect, type SettingsSelectOption } from '@/components/settings/SettingsSelect'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import { useGlobalPermissionMode } from '@/hooks/use-global-permission-mode'
import type { EngineSettings } from './use-engine-settings'

/** The engine knows each language by its English name. */
const OUTPUT_LANGUAGES: SettingsSelectOption[] = [
  { value: 'English', label: 'English' },
  { value: 'Traditional Chinese', label: '繁體中文' },
  { value: 'Chinese', label: '中文' },
  { value: 'Russian', label: 'Русский' },
  { value: 'German', label: 'Deutsch' },
  { value: 'Japanese', label: '日本語' },
  { value: 'Portuguese', label: 'Português' },
  { value: 'French', label: 'Français' },
  { value: 'Catalan', label: 'Català' },
]

/** Language, everyday behaviour and file search of the agent. */
export function GeneralTab({ settings }: { settings: EngineSettings }) {
  const { t } = useTranslation()
  // The mode is spread over the snapshot's values last, so it wins over what the snapshot holds
  // under 'tools.approvalMode'.
  const { mode, reload: reloadPermissionMode } = useGlobalPermissionMode()
  // The mode may change in any chat, before the engine has noted it.
  const values: Record<string, unknown> = {
    ...settings.snapshot.merged.values,
    'tools.approvalMode': mapPermissionModeToOrvan(mode),
  }
  // Used by the selects. The toggles call saveSetting directly, as none of them touches the
  // approval mode.
  const save = async (key: string, value: string) => {
    // It is the mode of all chats, too.
    if ((await settings.saveSetting(key, value)) && key === 'tools.approvalMode') {
      // The setting is already saved at this point, so a failed reload is swallowed. Callers drop
      // the promise with void, and a rejection would otherwise go unhandled.
      await reloadPermissionMode().catch(() => {})
    }
  }
  // The name picks the texts and the key picks the value: 'outputLanguage' leads to the texts
  // outputLanguage and outputLanguageDesc, while the value sits under 'general.outputLanguage'.
  const select = (name: string, key: string, fallback: string, options: SettingsSelectOption[]) => {
    // The values are a flat record, so the whole dotted key is one property name and not a path to
    // walk.
    const stored = values[key]
    // An empty string counts as not set, just like a missing value or one that is no string.
    const value = typeof stored === 'string' && stored ? stored : fallback
    // Whoever wrote another value into the file still sees it.
    const isListed = options.some((option) => option.value === value)
    // With 'Korean' stored, the language select shows its ten options, 'auto' and nine languages,
    // plus an eleventh that reads 'Korean'. Without it the select would have no option for its own
    // value.
    return (
      <SettingsSelect
        inCard
        label={t(`settings.orvan.general.${name}`)}
        description={t(`settings.orvan.general.${name}Desc`)}
        value={value}
        onValueChange={(value) => void save(key, value)}
        options={isListed ? options : [...options, { value, label: value }]}
      />
    )
  }
  // The disabled flag also sets the default: a usable toggle without a stored boolean shows as on,
  // a disabled one as off. A stored true or false wins in both cases.
  const toggle = (name: string, key: string, disabled = false) => (
    <SettingsToggle
      label={t(`settings.orvan.general.${name}`)}
      description={t(`settings.orvan.general.${name}Desc`)}
      checked={typeof values[key] === 'boolean' ? values[key] : !disabled}
      onCheckedChange={(isOn) => void settings.saveSetting(key, isOn)}
      disabled={disabled}
    />
  )

  // The approval options pair the engine's names with the labels of the chat modes, so 'plan'
  // reads as mode.safe and 'yolo' as mode.allow-all. The values have to match what
  // mapPermissionModeToOrvan returns, or the select would add the current mode as an extra option.
  return (
    <>
      <SettingsSection
        title={t('settings.orvan.general.responseLanguage')}
        description={t('settings.orvan.general.responseLanguageDesc')}
      >
        <SettingsCard>
          {select('outputLanguage', 'general.outputLanguage', 'auto', [
            { value: 'auto', label: t('settings.orvan.option.auto') },
            ...OUTPUT_LANGUAGES,
          ])}
        </SettingsCard>
      </SettingsSection>
      <SettingsSection
        title={t('settings.orvan.general.everydayBehavior')}
        description={t('settings.orvan.general.everydayBehaviorDesc')}
      >
        <SettingsCard>
          {select('toolApprovalMode', 'tools.approvalMode', 'default', [
            { value: 'plan', label: t('mode.safe') },
            { value: 'default', label: t('mode.ask') },
            { value: 'auto-edit', label: t('mode.auto-edit') },
            { value: 'yolo', label: t('mode.allow-all') },
          ])}
          {toggle('commitAttribution', 'general.gitCoAuthor.commit')}
          {toggle('prAttribution', 'general.gitCoAuthor.pr')}
          {select('defaultFileEncoding', 'general.defaultFileEncoding', 'utf-8', [
            { value: 'utf-8', label: 'UTF-8' },
            { value: 'utf-8-bom', label: t('settings.orvan.fileEncoding.utf8Bom') },
          ])}
        </SettingsCard>
      </SettingsSection>
      <SettingsSection
        title={t('settings.orvan.general.fileSearch')}
        description={t('settings.orvan.general.fileSearchDesc')}
      >
        <SettingsCard>
          {toggle('respectGitIgnore', 'context.fileFiltering.respectGitIgnore')}
          {toggle('respectOrvanIgnore', 'context.fileFiltering.respectOrvanIgnore')}
          {/* The engine keeps this one and does nothing with it yet. */}
          {toggle('fuzzyFileSearch', 'context.fileFiltering.enableFuzzySearch', true)}
        </SettingsCard>
      </SettingsSection>
    </>
  )
}
