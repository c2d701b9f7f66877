import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { createSecureContext } from 'node:tls'
import { errorText } from '@lumet/core/error-text'
import { parseServerPort } from '@lumet/server-core/runtime/server-port'
import { DEFAULT_SERVER_CONFIG, setServerConfig } from '@lumet/shared/config/app-settings'
import type { ServerConfig } from '@lumet/shared/config/config-types'
import { isProtected } from '@lumet/shared/credentials/protected-text'
import { findListenProblem } from './listen-check'
import { mainLog } from '../logs/main-log'

export interface ServerOptions {
  /** Whether other machines may use the server. */
  isServerMode: boolean
  token: string
  host: string
  port: number
  tls?: { cert: Buffer; key: Buffer }
  /** What the environment settles, whatever is stored. */
  given?: { port?: boolean; tls?: boolean; token?: boolean }
  /** Why other machines can't use the server, although the settings let them. */
  problem?: string
}

const LOOPBACK = ['127.0.0.1', 'localhost', '::1']

/** How the local server listens: by the stored settings, which the environment overrides. */
export function chooseServerOptions(stored: ServerConfig): ServerOptions {
  const { LUMET_RPC_HOST, LUMET_RPC_PORT, LUMET_RPC_TLS_CERT, LUMET_RPC_TLS_KEY } = process.env
  const isServerMode = stored.enabled
  const token = (isServerMode && readStoredToken(stored)) || randomUUID()
  const port = LUMET_RPC_PORT
    ? parseServerPort('LUMET_RPC_PORT', LUMET_RPC_PORT, DEFAULT_SERVER_CONFIG.port)
    : isServerMode
      ? stored.port
      : 0
  const host = LUMET_RPC_HOST || (isServerMode ? '0.0.0.0' : '127.0.0.1')
  const given = { port: Boolean(LUMET_RPC_PORT), tls: Boolean(LUMET_RPC_TLS_CERT && LUMET_RPC_TLS_KEY) }
  const options: ServerOptions = { isServerMode, token, host, port, given }
  const certPath = LUMET_RPC_TLS_CERT || (isServerMode && stored.tlsCertPath)
  const keyPath = LUMET_RPC_TLS_KEY || (isServerMode && stored.tlsKeyPath)
  if (!certPath !== !keyPath && (LUMET_RPC_TLS_CERT || LUMET_RPC_TLS_KEY)) {
    return keepToThisMachine(options, 'LUMET_RPC_TLS_CERT and LUMET_RPC_TLS_KEY are only of use together')
  }
  if (!certPath || !keyPath) return options
  try {
    const tls = readCertificate(certPath, keyPath)
    mainLog.info('[server-mode] TLS enabled')
    return { ...options, tls }
  } catch (error) {
    // Whoever asked for encryption must not get a network server without it.
    mainLog.error('[server-mode] Failed to load TLS certificates:', error)
    const reason = `The certificate ${certPath} with the key ${keyPath} can't be used: ${errorText(error)}`
    return keepToThisMachine(options, reason)
  }
}

/** After a move to another machine, nobody can read the token that was stored on the first. */
function readStoredToken(stored: ServerConfig): string | undefined {
  if (!stored.token || !isProtected(stored.token)) return stored.token
  const token = randomUUID()
  setServerConfig({ ...stored, token })
  const text = 'The access token came from another machine and cannot be read here, so there is a new one'
  mainLog.warn(`[server-mode] ${text}.`)
  console.error(`${text}: everyone who connects needs it. It stands in the server's settings.`)
  return token
}

/** Raises when no server could use them. */
export function readCertificate(certPath: string, keyPath: string): { cert: Buffer; key: Buffer } {
  const tls = { cert: readFileSync(certPath), key: readFileSync(keyPath) }
  createSecureContext(tls)
  return tls
}

/** The app works without its door to the network, and starts although that can't be opened. */
function keepToThisMachine(options: ServerOptions, problem: string): ServerOptions {
  return { ...options, host: '127.0.0.1', port: 0, tls: undefined, problem }
}

/** The options themselves, unless their port is taken. */
export async function withFreePort(options: ServerOptions): Promise<ServerOptions> {
  if (!options.isServerMode || options.port === 0) return options
  const problem = await findListenProblem(options.port, options.host)
  return problem ? keepToThisMachine(options, problem) : options
}

/** Whether the app's own windows, which look on this machine, can use the server itself at that address. */
export function isReachableLocally({ host, tls }: ServerOptions): boolean {
  return !tls && ['127.0.0.1', 'localhost', '0.0.0.0', '::'].includes(host)
}

/** Whether tokens travel over the network for all to read. */
export function isInsecureBind({ isServerMode, tls, host }: ServerOptions): boolean {
  return isServerMode && !tls && !LOOPBACK.includes(host)
}

/** Tells whoever runs the server who can reach it. */
export function logServerMode(options: ServerOptions): void {
  const { isServerMode, host, port, tls, problem } = options
  if (problem) {
    mainLog.error(`[server-mode] The server listens on this machine alone: ${problem}`)
    // The log may be a file that nobody reads.
    console.error(`Other machines can't connect to this server: ${problem}`)
  }
  if (!isServerMode) return
  mainLog.info(`[server-mode] Enabled — binding ${host}:${port}${tls ? ' (TLS)' : ''}`)
  if (!isInsecureBind(options)) return
  mainLog.warn(
    '[server-mode] WARNING: Listening on a network address without TLS. Auth tokens will be sent in cleartext. Configure TLS certificates in Settings > Server.',
  )
}
