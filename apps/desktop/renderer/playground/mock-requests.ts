/*
 * Builds permission requests for the playground from defaults. The admin request is layered on the
 * shell one: its fields replace those defaults, and the caller's replace both because they are
 * spread last. What neither names, such as the session and the tool, stays as in the shell
 * request.
 */
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'

/** Something that the agent wants to do. */
export const mockPermissionRequest = (overrides: Partial<PermissionRequest> = {}): PermissionRequest => ({
  requestId: 'mock-permission-1',
  sessionId: 'mock-session',
  toolName: 'Bash',
  type: 'bash',
  description: 'Execute a shell command to list files in the current directory',
  command: 'ls -la /Users/demo/projects',
  ...overrides,
})

/** A command for which the machine asks for its administrator. */
export const mockAdminApprovalRequest = (overrides: Partial<PermissionRequest> = {}): PermissionRequest =>
  mockPermissionRequest({
    requestId: 'mock-admin-approval-1',
    type: 'admin_approval',
    description: '',
    appName: 'Docker Desktop',
    reason: 'Homebrew needs admin access to complete post-install steps.',
    command: 'brew install --cask docker',
    impact: 'May install files in /Applications and system-managed directories.',
    requiresSystemPrompt: true,
    rememberForMinutes: 10,
    ...overrides,
  })

export interface PermissionRequestPlaygroundProps {
  toolName: string
  description: string
  command: string
  /** Hears that there was an answer, whichever it was. */
  onAction?: () => void
}

/**
 * Picks three fields by name, so that `onAction` doesn't end up in the request.
 */
export const toPermissionRequest = ({ toolName, description, command }: PermissionRequestPlaygroundProps) =>
  mockPermissionRequest({ toolName, description, command })

/**
 * Drops the response and calls `action` without arguments; with no `action` the handler does
 * nothing.
 */
export const createNoOpHandler = (action?: () => void) => (_response: unknown) => action?.()
