/** The engine keeps these; a change is sent to it with the changed fields only. */
export interface OrvanMemorySettings {
  enableManagedAutoMemory: boolean
  enableManagedAutoDream: boolean
  enableTeamMemory: boolean
  enableTeamMemorySync: boolean
  enableAutoSkill: boolean
  autoSkillConfirm: boolean
}

/** Where the engine keeps what it remembers, for one project folder. */
export interface OrvanMemoryPaths {
  userMemoryFile: string
  projectMemoryFile: string
  autoMemoryDir: string
}

export type OrvanMemoryPathTarget = 'user' | 'project' | 'auto'

export const DEFAULT_ORVAN_MEMORY_SETTINGS: Readonly<OrvanMemorySettings> = {
  enableManagedAutoMemory: true,
  enableManagedAutoDream: false,
  enableTeamMemory: false,
  enableTeamMemorySync: false,
  enableAutoSkill: false,
  autoSkillConfirm: true,
}

/** A complete record whatever the engine answered. */
export function normalizeOrvanMemorySettings(value: unknown): OrvanMemorySettings {
  const given = (value ?? {}) as Record<string, unknown>
  const settings = { ...DEFAULT_ORVAN_MEMORY_SETTINGS }
  for (const key of Object.keys(settings) as (keyof OrvanMemorySettings)[]) {
    if (typeof given[key] === 'boolean') settings[key] = given[key]
  }
  return settings
}
