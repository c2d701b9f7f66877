import { listAppFolders, listChatLogins, listUserKeys } from '@lumet/shared/config/key-files'
import { resolveBinaryOnPath } from '@lumet/shared/utils/find-program'
import { spawnSync } from 'node:child_process'
import { realpathSync, statSync } from 'node:fs'
import { resolve } from 'node:path'
import { buildSocketFilter } from './socket-filter'

export interface IsolatedCommand {
  backend: 'sandbox-exec' | 'bwrap'
  command: string
  args: string[]
  /** What the command reads from its fourth stream. */
  filter?: Buffer
}

/**
 * The command line that runs a program without any network, without the user's keys, and with a single folder to write
 * in. Undefined where the system has no means for that.
 */
export function isolate(command: string, args: string[], folder: string): IsolatedCommand | undefined {
  const root = resolve(folder)
  if (process.platform === 'darwin' && canUseSandboxExec()) {
    const profile = buildDarwinSandboxProfile(root, [
      ...listUserKeys(),
      ...listChatLogins(),
      ...listAppFolders().flatMap(({ keys }) => keys),
    ])
    return {
      backend: 'sandbox-exec',
      command: 'sandbox-exec',
      args: ['-p', profile, command, ...args],
    }
  }
  const filter = process.platform === 'linux' ? buildSocketFilter() : undefined
  if (filter && resolveBinaryOnPath('bwrap')) {
    return {
      backend: 'bwrap',
      command: 'bwrap',
      filter,
      args: [
        ...BWRAP_OPTIONS,
        ...hideKeys(),
        '--bind',
        root,
        root,
        '--proc',
        '/proc',
        '--dev',
        '/dev',
        '--',
        command,
        ...args,
      ],
    }
  }
  return undefined
}

const BWRAP_OPTIONS = [
  '--die-with-parent',
  '--unshare-ipc',
  '--unshare-net',
  // Nothing that the script starts outlives it, and it can't end the app.
  '--unshare-pid',
  ...['--seccomp', '3'],
  ...['--ro-bind', '/', '/'],
  // The sockets there lead to services that start programs outside.
  ...['--tmpfs', '/run', '--ro-bind-try', '/run/media', '/run/media'],
]

function hideKeys(): string[] {
  const hide = (path: string) =>
    statSync(path).isDirectory() ? ['--tmpfs', path] : ['--ro-bind', '/dev/null', path]
  // The app may write its files anew while a script runs, so that the folder itself is another one.
  const folders = listAppFolders().flatMap(({ path, others }) => [
    ...['--tmpfs', path],
    ...others.flatMap((other) => ['--ro-bind-try', other, other]),
  ])
  return [...folders, ...[...listUserKeys(), ...listChatLogins()].flatMap(hide)]
}

let isSandboxExecUsable: boolean | undefined

function canUseSandboxExec(): boolean {
  isSandboxExecUsable ??=
    spawnSync('sandbox-exec', ['-p', '(version 1) (allow default)', '/usr/bin/true'], { stdio: 'ignore' })
      .status === 0
  return isSandboxExecUsable
}

export function buildDarwinSandboxProfile(folder: string, hidden: string[] = []): string {
  return [
    '(version 1)',
    '(deny default)',
    '(allow process*)',
    '(allow sysctl-read)',
    '(allow file-read*)',
    ...hidden.map((path) => `(deny file-read* (subpath "${escapeSandboxPath(path)}"))`),
    '(deny file-write*)',
    ...sandboxWriteRoots(folder).map((root) => `(allow file-write* (subpath "${escapeSandboxPath(root)}"))`),
    '(deny network*)',
  ].join(' ')
}

function sandboxWriteRoots(folder: string): string[] {
  try {
    return [...new Set([folder, realpathSync(folder)])]
  } catch {
    return [folder]
  }
}

/** So that no path ends the text that it stands in. */
const escapeSandboxPath = (path: string) => path.replace(/["\\]/g, '\\$&')
