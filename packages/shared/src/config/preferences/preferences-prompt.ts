import { LOCALE_REGISTRY } from '../../i18n/languages'
import { getUserLanguage } from '../../i18n/user-language'
import { isSharedServer } from '../shared-server'
import { getPreferencesPath, loadPreferencesIfReadable, type UserPreferences } from './preferences'

const MAYBE_OTHERS = `
Several people may work on this server. Don't apply these preferences to a message that seems to be somebody else's. Store what others tell about themselves only in the notes, beside what stands there, with their names.`

/**
 * The part of the agent's system prompt that says what the user told about themselves; empty when that is nothing. The
 * language is the interface's, whatever the preferences once stored.
 */
export function formatPreferencesForPrompt(): string {
  const preferences = loadPreferencesIfReadable()
  const { name, timezone, location, notes } = preferences
  const language = getUserLanguage()
  const isEmpty = Object.keys(preferences).length === 0
  const isUsual = !language || language === LOCALE_REGISTRY.en.nativeName
  if (isEmpty || (!name && !timezone && !location && !notes && isUsual)) return ''
  const place = formatLocation(preferences)
  return [
    '## User Preferences - User has explicitly set these preferences, so adhere to them',
    '',
    ...(name ? [`- Name: ${name}`] : []),
    ...(timezone ? [`- Timezone: ${timezone}`] : []),
    ...(place ? [`- Location: ${place}`] : []),
    ...(language ? [`- Preferred language: ${language}`] : []),
    ...(notes ? ['', '### Notes about this user', notes] : []),
    ...(isSharedServer() ? [MAYBE_OTHERS] : []),
    '',
  ].join('\n')
}

/** The same for the user, in Markdown. */
export function formatPreferencesDisplay(): string {
  const preferences = loadPreferencesIfReadable()
  const { name, timezone, notes, updatedAt } = preferences
  const place = formatLocation(preferences)
  const language = getUserLanguage()
  const saved = [
    `- Name: ${name || '(not set)'}`,
    `- Timezone: ${timezone || '(not set)'}`,
    `- Location: ${place || '(not set)'}`,
    ...(language ? [`- Language: ${language} (via Appearance settings)`] : []),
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
