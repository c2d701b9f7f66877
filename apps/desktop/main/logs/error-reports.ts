/*
 * Turns a thrown value into an error report and posts it as JSON to the configured address.
 * reportError is the way in and does nothing without an address. Otherwise buildErrorReport puts
 * together the redacted message and stack, the machine's id and the tags, and reportError adds the
 * breadcrumbs and sends it all without waiting for the answer.
 */
import { createHash } from 'node:crypto'
import { homedir, hostname } from 'node:os'
import { redactSecrets } from '@lumet/core/redact-secrets'
import { getDefaultLlmConnection, getLlmConnection } from '@lumet/shared/config/connections/llm-connections'
import { getWorkspaces } from '@lumet/shared/config/workspaces/workspace-registry'
import { APP_VERSION } from '@lumet/shared/config/branding'
import type { Breadcrumb } from '../../transport/page-error'

/** Builds put the address in its place; without one nothing is ever sent. */
const getReportAddress = () => process.env.LUMET_ERROR_REPORTS_URL

export interface ErrorReport {
  message: string
  stack?: string
  userId: string
  environment: 'production' | 'development'
  release: string
  tags: Record<string, string>
  breadcrumbs?: Breadcrumb[]
}

/** Tells reports of one user apart without telling who it is. */
function getMachineId(): string {
  // The first 16 hex digits of the hash; the id changes when the host name or the home folder
  // does.
  return createHash('sha256').update(`${hostname()}${homedir()}`).digest('hex').slice(0, 16)
}

/** Takes whatever was thrown. */
export function reportError(
  thrown: unknown,
  tags: Record<string, string | undefined> = {},
  breadcrumbs?: Breadcrumb[],
): void {
  const address = getReportAddress()
  if (!address) return
  const body = JSON.stringify({ ...buildErrorReport(thrown, tags), breadcrumbs })
  fetch(address, { method: 'POST', headers: { 'content-type': 'application/json' }, body }).catch(() => {
    // A report that gets lost is no reason for another one.
  })
}

function buildErrorReport(thrown: unknown, tags: Record<string, string | undefined>): ErrorReport {
  // A thrown string becomes an Error, whose stack then starts here and not where it was thrown.
  const error = thrown instanceof Error ? thrown : new Error(String(thrown))
  // Undefined tags are left out, because spreading { authType: undefined } over the values of
  // describeSetup would wipe out the known authType.
  const given = Object.entries(tags).filter((tag): tag is [string, string] => tag[1] !== undefined)
  return {
    message: redactSecrets(error.message),
    stack: error.stack && redactSecrets(error.stack),
    userId: getMachineId(),
    environment: process.env.LUMET_IS_PACKAGED === 'true' ? 'production' : 'development',
    release: APP_VERSION,
    tags: { ...describeSetup(), ...Object.fromEntries(given) },
  }
}

function describeSetup(): Record<string, string> {
  const slug = getDefaultLlmConnection()
  // Without a default connection the tags still come out, with 'unknown' for both types and
  // 'default' for the model.
  const connection = slug === undefined ? undefined : getLlmConnection(slug)
  return {
    authType: connection?.authType ?? 'unknown',
    providerType: connection?.providerType ?? 'unknown',
    hasCustomEndpoint: 'false',
    model: connection?.defaultModel ?? 'default',
    workspaceCount: String(getWorkspaces().length),
  }
}
