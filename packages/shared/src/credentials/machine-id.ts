import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { homedir, userInfo } from 'node:os'
import { join } from 'node:path'

const MACHINE_ID_FILES = ['/var/lib/dbus/machine-id', '/etc/machine-id']

/**
 * What this machine may be known by, the identifier in force first. The others are those in force at another time:
 * before the system had an identifier, or when it could not be read.
 */
export interface MachineIds {
  ids: [current: string, ...others: string[]]
  /** The system has an identifier but did not tell it: what it protects may open at the next try. */
  lookupFailed: boolean
}

export function getMachineIds(): MachineIds {
  const fallback = `${getLoginName()}:${homedir()}`
  if (process.platform === 'darwin' || process.platform === 'win32') {
    const id = process.platform === 'darwin' ? askMacOs() : askWindows()
    return id ? { ids: [id, fallback], lookupFailed: false } : { ids: [fallback], lookupFailed: true }
  }
  let lookupFailed = false
  const found = MACHINE_ID_FILES.flatMap((path) => {
    try {
      return [readFileSync(path, 'utf8').trim()]
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') lookupFailed = true
      return []
    }
  })
  const [current = fallback, ...others] = [...new Set([...found, fallback, ''])]
  return { ids: [current, ...others], lookupFailed }
}

export function getLoginName(): string {
  try {
    return userInfo().username
  } catch {
    // A container may run under a user id that has no name.
    return process.env.USER ?? ''
  }
}

function askMacOs(): string | undefined {
  const output = run('/usr/sbin/ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice'])
  return /"IOPlatformUUID"\s*=\s*"([^"]+)"/.exec(output)?.[1]
}

function askWindows(): string | undefined {
  const reg = join(process.env.SystemRoot || 'C:\\Windows', 'System32', 'reg.exe')
  const output = run(reg, [
    'query',
    'HKEY_LOCAL_MACHINE\\SOFTWARE\\Microsoft\\Cryptography',
    '/v',
    'MachineGuid',
  ])
  return /MachineGuid\s+REG_SZ\s+(\S+)/.exec(output)?.[1]
}

function run(command: string, args: string[]): string {
  try {
    return execFileSync(command, args, {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
      timeout: 3000,
    })
  } catch {
    return ''
  }
}
