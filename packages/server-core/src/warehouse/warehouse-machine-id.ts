import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'

/**
 * What the warehouse server knows this machine by, as the key of its configuration. The server looks in the same
 * places in the same order; the credential store has an identifier of its own.
 */
export function getWarehouseStableMachineId(): string {
  const fallback = `${process.env.USER ?? 'unknown'}:${homedir()}`
  try {
    if (process.platform === 'darwin') {
      const output = run('ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice'])
      return /"IOPlatformUUID"\s*=\s*"([^"]*)"/.exec(output)?.[1] ?? 'unknown'
    }
    if (process.platform === 'win32') {
      const key = 'HKEY_LOCAL_MACHINE\\SOFTWARE\\Microsoft\\Cryptography'
      const output = run('reg', ['query', key, '/v', 'MachineGuid'])
      return /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/i.exec(output)?.[0] ?? 'unknown'
    }
  } catch {
    return fallback
  }
  for (const file of ['/etc/machine-id', '/var/lib/dbus/machine-id']) {
    try {
      return readFileSync(file, 'utf8').trim()
    } catch {
      // the next one
    }
  }
  return fallback
}

function run(command: string, args: string[]): string {
  return execFileSync(command, args, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] })
}
