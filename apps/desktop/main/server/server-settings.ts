/*
 * Answers the requests that read, store and describe the server's settings, and the one that
 * restarts it. What is stored and what runs are kept apart: storing checks a config and writes it
 * without touching the running options, and the status compares the two to tell whether a restart
 * is due. The stored config is read anew for each status, so a change shows there at once.
 */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { errorText } from '@lumet/core/error-text'
import { registerHandlers } from '@lumet/server-core/handlers/register-handlers'
import { validateTokenEntropy } from '@lumet/server-core/runtime/server-token'
import { getServerConfig, setServerConfig } from '@lumet/shared/config/app-settings'
import type { ServerConfig } from '@lumet/shared/config/config-types'
import type { ServerStatus } from '@lumet/shared/protocol/app-requests'
import { SERVER_SETTINGS } from '@lumet/shared/protocol/contracts/server-settings'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { findListenProblem } from './listen-check'
import { describeAddress } from './server-address'
import { isInsecureBind, readCertificate, type ServerOptions } from './server-options'

/** For the answer to reach whoever asked for a restart. */
const ANSWER_MS = 200

/** `running` is what the server was started with, and the port that it got. */
export function registerServerSettingsHandlers(
  server: RpcServer,
  running: ServerOptions,
  restart: () => void,
): void {
  registerHandlers(server, SERVER_SETTINGS, {
    getServerConfig: () => getServerConfig(),
    setServerConfig: (_ctx, config) => storeServerConfig(config, running),
    getServerStatus: () => describeServer(running, getServerConfig()),
    restartServer: () => void setTimeout(restart, ANSWER_MS),
  })
}

/** Takes effect at the next start. */
async function storeServerConfig(config: ServerConfig, running: ServerOptions): Promise<void> {
  const { enabled, port, tlsCertPath, tlsKeyPath } = config
  // Both ends are allowed: 1024 and 65535 pass, 1023 and 8080.5 throw. This holds for a disabled
  // server too, and nothing is written before the last check has passed.
  if (!Number.isInteger(port) || port < 1024 || port > 65535) {
    throw new Error(`Port must be between 1024 and 65535, got ${port}`)
  }
  if (tlsCertPath && !existsSync(tlsCertPath)) throw new Error(`Certificate file not found: ${tlsCertPath}`)
  if (tlsKeyPath && !existsSync(tlsKeyPath)) throw new Error(`Private key file not found: ${tlsKeyPath}`)
  if (tlsCertPath && tlsKeyPath) {
    try {
      readCertificate(tlsCertPath, tlsKeyPath)
    } catch (error) {
      throw new Error(`The certificate and its key can't be used: ${errorText(error)}`, { cause: error })
    }
  }
  // The running server holds its own port, so a look at that one would find it taken. With 9100
  // running, storing 9100 skips the look, while 9200 is tried on all IPv4 interfaces.
  const problem = enabled && port !== running.port ? await findListenProblem(port, '0.0.0.0') : undefined
  if (problem) throw new Error(problem)
  // The settings page has no field for the token, and other machines need one that lasts.
  const token = config.token || getServerConfig().token || (enabled ? randomUUID() : undefined)
  const check = token ? validateTokenEntropy(token) : { ok: true as const }
  if (!check.ok) throw new Error(`Weak server token: ${check.error}`)
  setServerConfig({ ...config, ...(token && { token }) })
}

export function describeServer(running: ServerOptions, stored: ServerConfig): ServerStatus {
  const { isServerMode, host, port, token, given = {} } = running
  const tls = running.tls !== undefined
  // A value marked in `given` is left out, so the stored one can't call for a restart. Stored port
  // 9200 against a running 9100 differs, unless `given.port` is set.
  const differs =
    (!given.port && stored.port !== port) ||
    (!given.tls && Boolean(stored.tlsCertPath) !== tls) ||
    (!given.token && (stored.token ?? '') !== token)
  return {
    running: true,
    host,
    port,
    tls,
    url: describeAddress(host, port, tls),
    token,
    needsRestart: stored.enabled !== isServerMode || ((stored.enabled || isServerMode) && differs),
    insecureWarning: isInsecureBind(running),
    problem: running.problem,
  }
}
