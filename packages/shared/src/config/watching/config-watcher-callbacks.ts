import type { SessionHeader } from '../../sessions/session-types'
import type { LoadedSkill } from '../../skills/skill-types'
import type { LoadedSource, SourceGuide } from '../../sources/source-types'
import type { LlmConnection, StoredConfig } from '../config-types'
import type { UserPreferences } from '../preferences/preferences'
import type { PresetTheme, ThemeOverrides } from '../appearance/themes'
import type { ValidationResult } from '../validation/validation-types'

/** The workspace id is the name of the workspace's folder, not the id in the registry. */
export interface ConfigWatcherCallbacks {
  onConfigChange?(config: StoredConfig): unknown
  onLlmConnectionsChange?(connections: LlmConnection[]): unknown
  onPreferencesChange?(preferences: UserPreferences): unknown
  /** Null when the theme was removed; so with all that follows. */
  onAppThemeChange?(theme: ThemeOverrides | null): unknown
  onPresetThemeChange?(themeId: string, theme: PresetTheme | null): unknown
  onPresetThemesListChange?(themes: PresetTheme[]): unknown
  onDefaultPermissionsChange?(): unknown
  onWorkspacePermissionsChange?(workspaceId: string): unknown
  onSourcePermissionsChange?(slug: string): unknown
  onSourceChange?(slug: string, source: LoadedSource | null): unknown
  onSourcesListChange?(sources: LoadedSource[]): unknown
  onSourceGuideChange?(slug: string, guide: SourceGuide): unknown
  onSkillChange?(slug: string, skill: LoadedSkill | null): unknown
  onSkillsListChange?(skills: LoadedSkill[]): unknown
  onStatusConfigChange?(workspaceId: string): unknown
  onStatusIconChange?(workspaceId: string, fileName: string): unknown
  onLabelConfigChange?(workspaceId: string): unknown
  onAutomationsConfigChange?(workspaceId: string): unknown
  /** An automation has run. */
  onAutomationRunsChange?(workspaceId: string): unknown
  /** Also for the store's own writes. */
  onSessionMetadataChange?(sessionId: string, header: SessionHeader): unknown
  onValidationError?(file: string, result: ValidationResult): unknown
  onError?(file: string, error: Error): unknown
}

/** Calls one callback, if there is one. Whatever it throws goes to `onError`. */
export type Notify = <Name extends keyof ConfigWatcherCallbacks>(
  callback: Name,
  ...values: Parameters<NonNullable<ConfigWatcherCallbacks[Name]>>
) => void

/** What to do after an edit, by its kind. The name tells which of several files of that kind it was. */
export type ChangeHandlers<Kind extends string> = Record<Kind, (notify: Notify, name: string) => void>
