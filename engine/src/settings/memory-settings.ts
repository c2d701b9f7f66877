import { join, resolve } from 'node:path'
import {
  normalizeOrvanMemorySettings,
  type OrvanMemoryPaths,
  type OrvanMemorySettings,
} from '@lumet/shared/config/engine-memory-settings'
import { getEngineHome } from '@lumet/shared/utils/engine-home'
import { asRecord, readMergedSettings, updateSettings } from './settings-file'

export function readMemorySettings(cwd: string): OrvanMemorySettings {
  return normalizeOrvanMemorySettings(readMergedSettings(cwd).memory)
}

export function updateMemorySettings(cwd: string, updates: unknown): void {
  updateSettings('user', cwd, (settings) => {
    settings.memory = normalizeOrvanMemorySettings({ ...asRecord(settings.memory), ...asRecord(updates) })
  })
}

export function getMemoryPaths(projectRoot: string): OrvanMemoryPaths {
  const project = resolve(projectRoot).replace(/[^A-Za-z0-9]+/g, '-')
  return {
    userMemoryFile: join(getEngineHome(), 'ORVAN.md'),
    projectMemoryFile: join(projectRoot, 'ORVAN.md'),
    autoMemoryDir: join(getEngineHome(), 'projects', project.replace(/^-/, ''), 'memory'),
  }
}
