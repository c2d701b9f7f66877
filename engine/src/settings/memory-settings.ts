import { join, resolve } from 'node:path'
import { getEngineHome } from '@lumet/shared/utils/engine-home'
import { asRecord, readMergedSettings, updateSettings } from './settings-file'

const MEMORY_DEFAULTS = {
  enableManagedAutoMemory: true,
  enableManagedAutoDream: false,
  enableTeamMemory: false,
  enableTeamMemorySync: false,
  enableAutoSkill: false,
  autoSkillConfirm: true,
}

export type MemorySettings = typeof MEMORY_DEFAULTS

function knownSwitches(value: unknown): Partial<MemorySettings> {
  return Object.fromEntries(
    Object.entries(asRecord(value)).filter(([key, on]) => key in MEMORY_DEFAULTS && typeof on === 'boolean'),
  )
}

export function readMemorySettings(cwd: string): MemorySettings {
  return { ...MEMORY_DEFAULTS, ...knownSwitches(readMergedSettings(cwd).memory) }
}

export function updateMemorySettings(cwd: string, updates: unknown): void {
  updateSettings('user', cwd, (settings) => {
    settings.memory = { ...asRecord(settings.memory), ...knownSwitches(updates) }
  })
}

export function getMemoryPaths(projectRoot: string) {
  const project = resolve(projectRoot)
    .replace(/[^A-Za-z0-9]+/g, '-')
    .replace(/^-/, '')
  return {
    userMemoryFile: join(getEngineHome(), 'ORVAN.md'),
    projectMemoryFile: join(projectRoot, 'ORVAN.md'),
    autoMemoryDir: join(getEngineHome(), 'projects', project, 'memory'),
  }
}
