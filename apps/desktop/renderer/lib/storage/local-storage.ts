const PREFIX = 'lumet-'

/** Every piece of view state that pages remember. Settings live in the files of the user's folder instead. */
export const KEYS = {
  sidebarVisible: 'sidebar-visible',
  sidebarWidth: 'sidebar-width',
  sessionListWidth: 'session-list-width',
  listFilter: 'list-filter',
  labelFilter: 'label-filter',
  viewFilters: 'view-filters',
  expandedFolders: 'expanded-folders',
  focusModeEnabled: 'focus-mode-enabled',
  sessionFilesExpandedFolders: 'session-files-expanded',
  filePreviewWidth: 'file-preview-width',
  theme: 'theme',
  panelLayout: 'panel-layout',
  recentWorkingDirs: 'recent-working-dirs',
  turnCardExpansion: 'turncard-expansion',
  lastSelectedSessionId: 'last-selected-session-id',
  lastSettingsSubpage: 'last-settings-subpage',
  workspaceUrl: 'workspace-url',
  windowDrafts: 'window-drafts',
  sqlText: 'sql-text',
  yamlEdits: 'yaml-edits',
  renewal: 'renewal',

  // Reserved, so that no other key takes their texts.
  draftWriter: 'draft-writer',
  sidebarMode: 'sidebar-mode',
  collapsedSidebarItems: 'collapsed-sidebar-items',
  chatGroupingMode: 'chat-grouping-mode',
  collapsedSessionGroups: 'collapsed-session-groups',
  tabs: 'tabs',
  showConnectionIcons: 'show-connection-icons',
  whatsNewLastSeenVersion: 'whats-new-last-seen-version',
} as const

export type StorageKey = (typeof KEYS)[keyof typeof KEYS]

/** The full name in the storage. A suffix, a workspace's id for instance, gives each its own value. */
export function getKeyString(key: StorageKey, suffix?: string): string {
  return PREFIX + key + (suffix ? `:${suffix}` : '')
}

/** The stored value is returned whatever its shape: check what you rely on. */
export function get<T>(key: StorageKey, fallback: T, suffix?: string): T {
  try {
    const text = localStorage.getItem(getKeyString(key, suffix))
    return text === null ? fallback : (JSON.parse(text) as T)
  } catch {
    return fallback
  }
}

/** A view state that cannot be stored is merely not remembered. */
export function set(key: StorageKey, value: unknown, suffix?: string): void {
  try {
    localStorage.setItem(getKeyString(key, suffix), JSON.stringify(value))
  } catch (error) {
    console.warn(`[localStorage] Failed to set ${key}:`, error)
  }
}

/** The stored text as it stands. */
export function getRaw(key: StorageKey, suffix?: string): string | null {
  return localStorage.getItem(getKeyString(key, suffix))
}

export function setRaw(key: StorageKey, text: string, suffix?: string): void {
  localStorage.setItem(getKeyString(key, suffix), text)
}

export function remove(key: StorageKey, suffix?: string): void {
  localStorage.removeItem(getKeyString(key, suffix))
}
