import { hideSecrets } from '@lumet/shared/utils/hide-secrets'
import { format } from 'node:util'

/**
 * Keeps the secrets out of all that this process prints: some platforms' own libraries log whole requests. Everything
 * goes to standard error. Gives the way to undo it.
 */
export function hideSecretsInLog(secrets: string[]): () => void {
  const write = console.error
  const original = { ...console }
  const print = (...values: unknown[]) => write(hideSecrets(format(...values), secrets))
  const replaced = { error: print, warn: print, info: print, log: print, debug: print }
  Object.assign(console, replaced)
  return () => Object.assign(console, original)
}
