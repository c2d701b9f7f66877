import type { ServerConfig } from '@lumet/shared/config/config-types'

/** An empty text stands for "not set". */
export interface ServerFormState {
  enabled: boolean
  port: string
  tlsCertPath: string
  tlsKeyPath: string
  /** Never shown: a save gives it back as it was. */
  token: string
}

export function configToForm({
  enabled,
  port,
  tlsCertPath,
  tlsKeyPath,
  token,
}: ServerConfig): ServerFormState {
  return {
    enabled,
    port: String(port),
    tlsCertPath: tlsCertPath ?? '',
    tlsKeyPath: tlsKeyPath ?? '',
    token: token ?? '',
  }
}

export function formToConfig({
  enabled,
  port,
  tlsCertPath,
  tlsKeyPath,
  token,
}: ServerFormState): ServerConfig {
  return {
    enabled,
    port: Number(port),
    tlsCertPath: tlsCertPath.trim() || undefined,
    tlsKeyPath: tlsKeyPath.trim() || undefined,
    token: token || undefined,
  }
}

export type ServerFormErrors = Partial<Record<'port' | 'tlsCertPath' | 'tlsKeyPath', string>>

/** The keys of what is wrong, by field. Other machines are served over TLS only. */
export function validateServerForm({
  enabled,
  port,
  tlsCertPath,
  tlsKeyPath,
}: ServerFormState): ServerFormErrors {
  const errors: ServerFormErrors = {}
  const isPort = /^\s*\d+\s*$/.test(port) && Number(port) >= 1024 && Number(port) <= 65535
  if (!isPort) errors.port = 'settings.server.portValidation'
  if (!tlsCertPath.trim() && (enabled || tlsKeyPath.trim())) {
    errors.tlsCertPath = 'settings.server.certificateRequired'
  }
  if (!tlsKeyPath.trim() && (enabled || tlsCertPath.trim())) {
    errors.tlsKeyPath = 'settings.server.privateKeyRequired'
  }
  return errors
}
