/** What an edit concerns: the kind of configuration and, where there are several of a kind, the name of the one. */
export interface WatchedChange {
  kind: WatchedKind
  name: string
}

export type WatchedKind = AppKind | WorkspaceKind | 'workspace-folder'

export type AppKind = 'config' | 'preferences' | 'app-theme' | 'preset-theme' | 'default-permissions'

export type WorkspaceKind =
  | 'workspace-permissions'
  | 'automations'
  | 'automation-runs'
  | 'sources-folder'
  | 'source-config'
  | 'source-guide'
  | 'source-permissions'
  | 'skills-folder'
  | 'skill'
  | 'session-header'
  | 'status-config'
  | 'status-icon'
  | 'label-config'

const APP_FILES: Record<string, WatchedKind> = {
  'config.json': 'config',
  'preferences.json': 'preferences',
  'theme.json': 'app-theme',
  'permissions/default.json': 'default-permissions',
}

/** Takes a path inside the app's folder, written with "/"; null when nothing follows from it. */
export function classifyAppPath(path: string): WatchedChange | null {
  const kind = Object.hasOwn(APP_FILES, path) && APP_FILES[path]
  if (kind) return { kind, name: '' }
  const theme = /^themes\/([^/]+)$/.exec(path)?.[1]
  return theme?.endsWith('.json') ? { kind: 'preset-theme', name: theme.replace('.json', '') } : null
}

/** Takes a path inside a workspace, written with "/"; null when nothing follows from it. */
export function classifyWorkspacePath(path: string): WatchedChange | null {
  const [area, name, file] = path.split('/')
  switch (area) {
    case '':
      return { kind: 'workspace-folder', name: '' }
    case 'permissions.json':
      return path === area ? { kind: 'workspace-permissions', name: '' } : null
    case 'automations.json':
      return path === area ? { kind: 'automations', name: '' } : null
    case 'automations-history.jsonl':
      return path === area ? { kind: 'automation-runs', name: '' } : null
    case 'sources':
      if (!name) return null
      if (!file) return { kind: 'sources-folder', name: '' }
      if (file === 'config.json') return { kind: 'source-config', name }
      if (file === 'guide.md') return { kind: 'source-guide', name }
      return file === 'permissions.json' ? { kind: 'source-permissions', name } : null
    case 'skills':
      if (!name) return null
      if (!file) return { kind: 'skills-folder', name: '' }
      return file === 'SKILL.md' || /^icon\.(svg|png|jpe?g)$/i.test(file) ? { kind: 'skill', name } : null
    case 'sessions':
      return name && file === 'session.jsonl' ? { kind: 'session-header', name } : null
    case 'statuses':
      if (name === 'config.json') return { kind: 'status-config', name: '' }
      return name === 'icons' && file ? { kind: 'status-icon', name: file } : null
    case 'labels':
      return name === 'config.json' ? { kind: 'label-config', name: '' } : null
    default:
      return null
  }
}

const APP_FOLDERS = /^(?:|themes|permissions)$/
/** Without that of the sessions: `watchSessionFiles` looks there. */
const WORKSPACE_FOLDERS = /^(?:|sources|skills|statuses|labels|statuses\/icons)$/

/** Whether to look at the path at all; a workspace may hold a whole code repository beside its configuration. */
export function isWatchedAppPath(path: string): boolean {
  return APP_FOLDERS.test(path) || classifyAppPath(path) !== null
}

export function isWatchedWorkspacePath(path: string): boolean {
  return WORKSPACE_FOLDERS.test(path) || classifyWorkspacePath(path) !== null
}
