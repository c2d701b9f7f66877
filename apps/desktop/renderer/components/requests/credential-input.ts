/*
 * Holds the rules of the credential form apart from its drawing. The prompt's mode decides both
 * the fields and the shape of the answer, so getCredentialFields and readCredentials must branch
 * alike and agree on the order of the fields. Nothing is kept between calls; the texts come in
 * from the form and leave trimmed.
 */
import { showHidden } from '@lumet/core/show-hidden'
import { trimPasted } from '@lumet/core/trim-pasted'
import { i18n } from '@lumet/shared/i18n/setup'
import type { CredentialPrompt } from '@lumet/shared/protocol/session-events'
import type { CredentialResponse } from '@lumet/shared/protocol/session-requests'
import { getAddressHost } from '@/lib/address-host'

/**
 * Trims just as the answer does, so a text that would be sent empty counts as missing.
 */
const isBlank = (text: string) => trimPasted(text) === ''

/**
 * A prompt that leaves `passwordRequired` undefined gets the default and needs a password; only an
 * explicit false lifts that. The user name is needed either way.
 */
function validateBasicAuthCredentials(username: string, password: string, passwordRequired = true): boolean {
  return !isBlank(username) && !(passwordRequired && isBlank(password))
}

/** A password manager may have filled in a password that the source does not want. */
function getPasswordValue(password: string, passwordRequired = true): string {
  // With an optional password, "secret" typed or filled in becomes an empty string.
  return passwordRequired ? trimPasted(password) : ''
}

function getPasswordLabel(label: string, passwordRequired = true): string {
  return passwordRequired ? label : i18n.t('credentials.optionalLabel', { label })
}

function getPasswordPlaceholder(label: string, passwordRequired = true): string {
  return passwordRequired ? getFieldPlaceholder(label) : i18n.t('credentials.optionalPlaceholder')
}

function getFieldPlaceholder(label: string): string {
  // German writes nouns with a capital wherever they stand.
  return i18n.t('credentials.enter', {
    label: i18n.resolvedLanguage === 'de' ? label : label.toLowerCase(),
  })
}

export interface CredentialField {
  kind: 'username' | 'password' | 'header' | 'value'
  /** The input's name, by which password managers know it. */
  name: string
  label: string
  /** Beside the label: the header that the value goes into. */
  headerName?: string
  placeholder: string
  autoComplete: 'username' | 'current-password' | 'off'
}

/**
 * The order of the result is a contract: readCredentials takes the texts by the same positions.
 */
export function getCredentialFields(prompt: CredentialPrompt): CredentialField[] {
  const { mode, labels = {}, headerName, headerNames, passwordRequired } = prompt
  if (mode === 'basic') {
    // An empty label falls back to the translated one, too, which `??` would not do.
    const username = labels.username || i18n.t('credentials.username')
    const password = labels.password || i18n.t('credentials.password')
    return [
      {
        kind: 'username',
        name: 'username',
        label: username,
        placeholder: getFieldPlaceholder(username),
        autoComplete: 'username',
      },
      {
        kind: 'password',
        name: 'password',
        label: getPasswordLabel(password, passwordRequired),
        placeholder: getPasswordPlaceholder(password, passwordRequired),
        autoComplete: 'current-password',
      },
    ]
  }
  if (mode === 'multi-header' && headerNames) {
    // A header's name is not put in lower case for its placeholder, unlike the labels of the other
    // modes.
    return headerNames.map((name) => ({
      kind: 'header',
      name,
      label: name,
      placeholder: i18n.t('credentials.enter', { label: name }),
      autoComplete: 'off',
    }))
  }
  // Reached by every mode that takes a single secret, and by a prompt without a mode, which asks
  // for an API key.
  const label =
    labels.credential || i18n.t(mode === 'bearer' ? 'credentials.bearerToken' : 'credentials.apiKey')
  return [
    {
      kind: 'value',
      name: 'credential',
      label,
      headerName: mode === 'header' ? headerName : undefined,
      placeholder: getFieldPlaceholder(label),
      autoComplete: 'current-password',
    },
  ]
}

/** Who gets what is typed. A source may also have its tokens renewed by another server than it asks. */
export function nameSites({
  sourceUrl,
  sourceOrigins = sourceUrl ? [sourceUrl] : [],
}: CredentialPrompt): string {
  return sourceOrigins.map((origin) => showHidden(getAddressHost(origin))).join(', ')
}

/** The answer that the fields' texts make, given in the fields' order; none while something is missing. */
export function readCredentials(prompt: CredentialPrompt, texts: string[]): CredentialResponse | undefined {
  const { mode, headerNames, passwordRequired } = prompt
  // A missing text counts as blank, so too short a list gives no answer instead of an error.
  const [first = '', second = ''] = texts
  if (mode === 'basic') {
    if (!validateBasicAuthCredentials(first, second, passwordRequired)) return undefined
    const password = getPasswordValue(second, passwordRequired)
    return { type: 'credential', cancelled: false, username: trimPasted(first), password }
  }
  if (mode === 'multi-header') {
    // Without names there is nothing to file the texts under, and a single blank one holds back
    // the whole answer.
    if (!headerNames || texts.some(isBlank)) return undefined
    // Names and texts are paired by index, so there must be a text for each name. If a name occurs
    // twice, its last text wins.
    const headers = Object.fromEntries(headerNames.map((name, i) => [name, trimPasted(texts[i]!)]))
    return { type: 'credential', cancelled: false, headers }
  }
  // Bearer, query and header modes all answer with `value`; the mode does not change its shape.
  return isBlank(first) ? undefined : { type: 'credential', cancelled: false, value: trimPasted(first) }
}
