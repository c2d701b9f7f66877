/*
 * Turns a credential's id into the text it is stored under, and such a text back into an id. Both
 * directions take the parts and their order from `getScopeFields`, which is what keeps them in
 * agreement.
 */
import {
  LLM_CREDENTIAL_TYPES,
  MESSAGING_CREDENTIAL_TYPES,
  SOURCE_CREDENTIAL_TYPES,
  VALID_CREDENTIAL_TYPES,
  type CredentialId,
  type CredentialType,
} from './credential-types'

const DELIMITER = '::'
const GLOBAL = 'global'

type ScopeField = 'connectionSlug' | 'workspaceId' | 'sourceId' | 'name'

function isValidCredentialType(text: string): text is CredentialType {
  return (VALID_CREDENTIAL_TYPES as readonly string[]).includes(text)
}

/** The fields that tell credentials of one type apart. */
function getScopeFields(type: CredentialType): ScopeField[] {
  const isOneOf = (types: readonly string[]) => types.includes(type)
  // The order of the fields is the order of the parts in the text; changing it would leave stored
  // entries unfindable.
  if (isOneOf(LLM_CREDENTIAL_TYPES)) return ['connectionSlug']
  if (isOneOf(SOURCE_CREDENTIAL_TYPES)) return ['workspaceId', 'sourceId']
  if (isOneOf(MESSAGING_CREDENTIAL_TYPES)) return ['workspaceId', 'name']
  return type === 'workspace_oauth' ? ['workspaceId'] : []
}

/** The text under which a credential is stored. */
export function credentialIdToAccount(id: CredentialId): string {
  // One missing or empty field sends the whole scope to `global`: `source_basic` with only
  // workspaceId `w` becomes `source_basic::global`.
  const scope = getScopeFields(id.type).map((field) => id[field])
  return [id.type, ...(scope.length && scope.every(Boolean) ? scope : [GLOBAL])].join(DELIMITER)
}

export function accountToCredentialId(account: string): CredentialId | undefined {
  const [type = '', ...scope] = account.split(DELIMITER)
  if (!isValidCredentialType(type)) return undefined
  const fields = getScopeFields(type)
  // Tried before `global`: `llm_api_key::global` has one part for one field and reads as
  // connectionSlug `global`, while `source_basic::global` has one part for two fields and falls
  // through to the bare type.
  if (fields.length && fields.length === scope.length) {
    return { type, ...Object.fromEntries(fields.map((field, i) => [field, scope[i]])) }
  }
  return scope.length === 1 && scope[0] === GLOBAL ? { type } : undefined
}
