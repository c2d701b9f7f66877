/*
 * Checks how a credential's id and the account text it is stored under turn into each other, both
 * ways from one table, and that texts which fit no type are refused.
 */
import { expect, test } from 'vitest'
import { accountToCredentialId, credentialIdToAccount } from './credential-ids'
import type { CredentialId } from './credential-types'

// A third entry is what comes back when the round trip loses something: `tavrel_cloud` drops its
// name, and `source_basic` without a `sourceId` drops its workspace too.
test.each<[CredentialId, string, CredentialId?]>([
  [{ type: 'llm_oauth', connectionSlug: 'c' }, 'llm_oauth::c'],
  [{ type: 'workspace_oauth', workspaceId: 'w' }, 'workspace_oauth::w'],
  [{ type: 'source_basic', workspaceId: 'w', sourceId: 's' }, 'source_basic::w::s'],
  [{ type: 'messaging_bearer', workspaceId: 'w', name: 'telegram' }, 'messaging_bearer::w::telegram'],
  [{ type: 'tavrel_cloud', name: 'cloud-credentials' }, 'tavrel_cloud::global', { type: 'tavrel_cloud' }],
  [{ type: 'source_basic', workspaceId: 'w' }, 'source_basic::global', { type: 'source_basic' }],
  [{ type: 'llm_api_key' }, 'llm_api_key::global', { type: 'llm_api_key', connectionSlug: 'global' }],
])('%j is stored under %s', (id, account, readBack = id) => {
  expect(credentialIdToAccount(id)).toBe(account)
  expect(accountToCredentialId(account)).toEqual(readBack)
})

// In turn: an unknown type, a part too many, a part too few, and a scope on a type that has none.
test.each(['other::x', 'source_basic::a::b::c', 'source_basic::a', 'tavrel_cloud::x'])(
  'nothing is stored under %s',
  (account) => {
    expect(accountToCredentialId(account)).toBeUndefined()
  },
)
