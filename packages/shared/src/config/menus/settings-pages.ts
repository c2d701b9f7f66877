import { FEATURE_FLAGS } from '../feature-flags'

const IDS = [
  'general',
  'appearance',
  'app',
  'ai',
  'input',
  'shortcuts',
  'memory',
  'mcpServers',
  'hooks',
  'extensions',
  'permissions',
  'labels',
  'messaging',
  'server',
  'workspace',
  'preferences',
] as const

export type SettingsSubpage = (typeof IDS)[number]

export interface SettingsPageDefinition {
  id: SettingsSubpage
  labelKey: `settings.${SettingsSubpage}.title`
  descriptionKey: `settings.${SettingsSubpage}.description`
}

/** Every settings page, in the order in which lists show them. */
export const SETTINGS_PAGES: readonly SettingsPageDefinition[] = IDS.map((id) => ({
  id,
  labelKey: `settings.${id}.title`,
  descriptionKey: `settings.${id}.description`,
}))

export const DEFAULT_SETTINGS_SUBPAGE: SettingsSubpage = IDS[0]
const VALID_SETTINGS_SUBPAGES: readonly SettingsSubpage[] = IDS

/** Opened from elsewhere, and in no list. */
const HIDDEN: readonly string[] = [
  'workspace',
  'preferences',
  'messaging',
  ...(FEATURE_FLAGS.sessionLabelsUi ? [] : ['labels']),
]

const VISIBLE_SETTINGS_SUBPAGES = VALID_SETTINGS_SUBPAGES.filter((id) => !HIDDEN.includes(id))

export function isValidSettingsSubpage(text: string): text is SettingsSubpage {
  return (VALID_SETTINGS_SUBPAGES as readonly string[]).includes(text)
}

export function isVisibleSettingsSubpage(id: SettingsSubpage): boolean {
  return VISIBLE_SETTINGS_SUBPAGES.includes(id)
}
