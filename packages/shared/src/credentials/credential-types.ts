export const LLM_CREDENTIAL_TYPES = ['llm_api_key', 'llm_oauth', 'llm_iam', 'llm_service_account'] as const
export const SOURCE_CREDENTIAL_TYPES = [
  'source_oauth',
  'source_bearer',
  'source_apikey',
  'source_basic',
] as const
export const MESSAGING_CREDENTIAL_TYPES = ['messaging_bearer'] as const
export const VALID_CREDENTIAL_TYPES = [
  ...LLM_CREDENTIAL_TYPES,
  'workspace_oauth',
  ...SOURCE_CREDENTIAL_TYPES,
  ...MESSAGING_CREDENTIAL_TYPES,
  'tavrel_cloud',
] as const
export type CredentialType = (typeof VALID_CREDENTIAL_TYPES)[number]

/** Which credential; only the scope fields of the type's group count. */
export interface CredentialId {
  type: CredentialType
  connectionSlug?: string
  workspaceId?: string
  sourceId?: string
  name?: string
}

export interface StoredCredential {
  value: string
  /** The servers that may get it; older ones don't say. */
  origins?: string[]
  refreshToken?: string
  /** Of the server that gave the refresh token, which is for no other. */
  tokenOrigin?: string
  /** Rights that the source's server asked for after a sign-in, for some of its tools. */
  addedScope?: string
  /** The token lacks some of them: only a new sign-in brings them. */
  lacksScope?: boolean
  expiresAt?: number
  idToken?: string
  tokenType?: string
  clientId?: string
  clientSecret?: string
  awsAccessKeyId?: string
  awsRegion?: string
  awsSessionToken?: string
  gcpProjectId?: string
  gcpRegion?: string
  serviceAccountEmail?: string
}

export type CredentialHealthIssueType = 'decryption_failed' | 'file_corrupted' | 'no_default_credentials'

export interface CredentialHealthIssue {
  type: CredentialHealthIssueType
  message: string
  error?: string
}

export interface CredentialHealthStatus {
  healthy: boolean
  issues: CredentialHealthIssue[]
}
