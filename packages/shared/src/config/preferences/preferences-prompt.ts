import { isLanguageCode, LOCALE_REGISTRY } from '../../i18n/languages'
import { i18n } from '../../i18n/setup'
import { getPreferencesPath, loadPreferencesIfReadable, type UserPreferences } from './preferences'

/** The part of the agent's system prompt that says what the user told about themselves; empty when that is nothing. */
export function formatPreferencesForPrompt(): string {
  const preferences = loadPreferencesIfReadable()
  const { name, timezone, location, notes } = preferences
  const isEmpty = Object.keys(preferences).length === 0
  if (isEmpty || (!name && !timezone && !location && !notes && getLanguageCode() === 'en')) return ''
  const place = formatLocation(preferences)
  return [
    '## User Preferences - User has explicitly set these preferences, so adhere to them',
    '',
    ...(name ? [`- Name: ${name}`] : []),
    ...(timezone ? [`- Timezone: ${timezone}`] : []),
    ...(place ? [`- Location: ${place}`] : []),
    `- Preferred language: ${getLanguageName()}`,
    ...(notes ? ['', '### Notes about this user', notes] : []),
    '',
  ].join('\n')
}

/** The same for the user, in Markdown. */
export function formatPreferencesDisplay(): string {
  const preferences = loadPreferencesIfReadable()
  const { name, timezone, notes, updatedAt } = preferences
  const place = formatLocation(preferences)
  const saved = [
    `- Name: ${name || '(not set)'}`,
    `- Timezone: ${timezone || '(not set)'}`,
    `- Location: ${place || '(not set)'}`,
    `- Language: ${getLanguageName()} (via Appearance settings)`,
    ...(notes ? ['', '**Notes**', notes] : []),
    ...(updatedAt ? ['', `_Last updated: ${new Date(updatedAt).toLocaleString()}_`] : []),
  ]
  return [
    '**Your Preferences**',
    '',
    'Your preferences help personalise your experience. The assistant uses these to provide more relevant responses (e.g., timezone for scheduling, language for communication).',
    '',
    ...(name || timezone || place || notes ? saved : ['**Status:** Nothing saved yet.']),
    '',
    '**How to update:** Just tell the assistant (e.g., "My name is Alex" or "I\'m in London, GMT timezone").',
    `**Config file:** \`${getPreferencesPath()}\``,
  ].join('\n')
}

function formatLocation({ location }: UserPreferences): string {
  return [location?.city, location?.region, location?.country].filter(Boolean).join(', ')
}

function getLanguageCode(): string {
  return i18n.resolvedLanguage ?? 'en'
}

/** The language is the interface's, whatever the preferences once stored. */
function getLanguageName(): string {
  const code = getLanguageCode()
  return LOCALE_REGISTRY[isLanguageCode(code) ? code : 'en'].nativeName
}
