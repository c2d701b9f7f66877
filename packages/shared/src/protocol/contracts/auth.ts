/*
 * Keeps logout and the confirmations on this machine, whatever workspace is shown, while the
 * credential check asks the workspace's server. Each confirmation resolves to a boolean.
 */
import type { CredentialHealthStatus } from '../../credentials/credential-types'
import { call, localCall } from '../contract'

export const AUTH = {
  logout: localCall<() => Promise<void>>('auth:logout'),
  showLogoutConfirmation: localCall<() => Promise<boolean>>('auth:showLogoutConfirmation'),
  showDeleteSessionConfirmation: localCall<(title: string, language: string) => Promise<boolean>>(
    'auth:showDeleteSessionConfirmation',
  ),
  checkCredentialHealth: call<() => Promise<CredentialHealthStatus>>('credentials:healthCheck'),
}
