import type { PermissionRequest } from '../permission-request'

export type AdminApproval = Pick<
  PermissionRequest,
  'description' | 'command' | 'appName' | 'reason' | 'impact' | 'requiresSystemPrompt' | 'rememberForMinutes'
> & { type: 'admin_approval' }

/** Behind the allowed command it could start another one. */
const SHELL_SYNTAX = /[;&|<>`$()\r\n]/

const CASK = /^brew (install|upgrade) --cask (\S+)/
const INSTALLER = /^installer -pkg .+ -target \//
const MAX_LENGTH = 2000

const toDisplayName = (token: string) =>
  token
    .split(/[-_]/)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')

/** How the user is asked about a command that needs the machine's administrator; nothing for any other one. */
export function classifyAdminApproval(line: string): AdminApproval | undefined {
  const command = line.trim()
  if (command.length > MAX_LENGTH || SHELL_SYNTAX.test(command)) return undefined
  const text = command.toLowerCase().replace(/\s+/g, ' ')
  const common = {
    type: 'admin_approval',
    command,
    requiresSystemPrompt: needsMacAdminPrompt(text),
  } as const
  const [, action, token = ''] = CASK.exec(text) ?? []
  if (action) {
    const isInstall = action === 'install'
    return {
      ...common,
      description: `Admin approval required for cask ${action}: ${token}`,
      appName: toDisplayName(token),
      reason: isInstall
        ? 'Homebrew needs admin access to complete post-install steps.'
        : 'Homebrew needs admin access to replace app files in protected locations.',
      impact: isInstall
        ? 'May install files in /Applications and system-managed directories.'
        : 'May replace app binaries in /Applications and system-managed directories.',
      rememberForMinutes: 10,
    }
  }
  if (!INSTALLER.test(text)) return undefined
  return {
    ...common,
    description: 'Admin approval required for macOS installer package',
    appName: 'Installer Package',
    reason: 'The installer writes files to protected system locations.',
    impact: 'May install system services, app files, or startup items.',
    rememberForMinutes: 5,
  }
}

/** Homebrew refuses to run with an administrator's rights; it asks for them itself. */
export function needsMacAdminPrompt(command: string): boolean {
  return process.platform === 'darwin' && !command.startsWith('brew')
}

/** Has macOS ask for an administrator's password, then runs the command with those rights. */
export function wrapCommandForMacAdminPrompt(command: string): string {
  const script = `do shell script "${command.replace(/[\\"]/g, '\\$&')}" with administrator privileges`
  return `osascript -e '${script.replaceAll("'", `'\\''`)}'`
}
