/*
 * Checks which fields a prompt leads to, which answer their texts make, and which servers are
 * named as receivers. The texts are given as the form reads them, one for each field in order.
 */
import { setupI18n } from '@lumet/shared/i18n/setup'
import type { CredentialPrompt } from '@lumet/shared/protocol/session-events'
import { expect, test } from 'vitest'
import { getCredentialFields, nameSites, readCredentials } from './credential-input'

// Labels and placeholders are translated when the fields are built, so the English texts must be
// loaded before the tests run.
setupI18n()

const optional: CredentialPrompt = { mode: 'basic', passwordRequired: false }
const headers: CredentialPrompt = { mode: 'multi-header', headerNames: ['X-Key', 'X-App'] }

// Each field is written as "label: placeholder". A label is put in lower case inside its
// placeholder, as in "Enter pat" for PAT, but a header's name keeps its capitals.
test.each<[CredentialPrompt, string[]]>([
  [{ mode: 'bearer' }, ['Bearer Token: Enter bearer token']],
  [{ mode: 'query' }, ['API Key: Enter api key']],
  [{ mode: 'bearer', labels: { credential: 'PAT' } }, ['PAT: Enter pat']],
  [
    { mode: 'basic', labels: { password: 'SECRET Key' } },
    ['Username: Enter username', 'SECRET Key: Enter secret key'],
  ],
  [optional, ['Username: Enter username', 'Password (optional): Optional - leave blank']],
  [headers, ['X-Key: Enter X-Key', 'X-App: Enter X-App']],
])('the form for %j', (prompt, fields) => {
  expect(getCredentialFields(prompt).map(({ label, placeholder }) => `${label}: ${placeholder}`)).toEqual(
    fields,
  )
})

// A row with undefined is a form that cannot be sent yet. Wide spaces and tabs count as blank, and
// the space inside "pass word" stays.
test.each<[CredentialPrompt, string[], object | undefined]>([
  [{ mode: 'header' }, [' k '], { value: 'k' }],
  [{}, ['\u3000\t'], undefined],
  [{ mode: 'basic' }, [' 用户 ', '\tpass word\n'], { username: '用户', password: 'pass word' }],
  [{ mode: 'basic' }, ['me', ' '], undefined],
  [{ mode: 'basic' }, [' ', 'secret'], undefined],
  [optional, ['me', 'filled in by itself'], { username: 'me', password: '' }],
  [optional, ['', 'secret'], undefined],
  [headers, [' a', 'b '], { headers: { 'X-Key': 'a', 'X-App': 'b' } }],
  [headers, ['a', ' '], undefined],
  [{ mode: 'multi-header' }, ['a'], undefined],
])('%j with %j answers %j', (prompt, texts, answer) => {
  expect(readCredentials(prompt, texts)).toEqual(
    answer && { type: 'credential', cancelled: false, ...answer },
  )
})

test('names every server that gets the secret', () => {
  const sourceUrl = 'https://api.example.com/v2'
  const sourceOrigins = ['https://api.example.com', 'https://renew.example.net:8443']
  // The origins take precedence over the address, and a port that is part of one stays visible.
  expect(nameSites({ sourceUrl, sourceOrigins })).toBe('api.example.com, renew.example.net:8443')
  expect(nameSites({ sourceUrl })).toBe('api.example.com')
})
