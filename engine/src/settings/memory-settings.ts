import { join, resolve } from 'node:path'
import {
  normalizeOrvanMemorySettings,
  type OrvanMemoryPaths,
  type OrvanMemorySettings,
} from '@lumet/shared/config/engine-memory-settings'
import { getOrvanConfigDir } from '@lumet/shared/utils/orvan-config-dir'
import { toPortablePath } from '@lumet/shared/utils/paths'
import { takeOverOnce, toFolderName } from '@lumet/shared/utils/safe-name'
import { asRecord, readMergedSettings, updateSettings } from './settings-file'

export function readMemorySettings(cwd: string): OrvanMemorySettings {
  return normalizeOrvanMemorySettings(readMergedSettings(cwd).memory)
}

export function updateMemorySettings(cwd: string, updates: unknown): void {
  updateSettings('user', cwd, (settings) => {
    settings.memory = normalizeOrvanMemorySettings({ ...asRecord(settings.memory), ...asRecord(updates) })
  })
}

/**
 * The project's notes are still its own when the whole home folder has moved. Those that it kept under another name
 * before come along.
 */
export function getMemoryPaths(projectRoot: string): OrvanMemoryPaths {
  const folder = resolve(projectRoot)
  const projects = join(getOrvanConfigDir(), 'projects')
  const notes = join(projects, toFolderName(toPortablePath(folder)))
  takeOverOnce(join(projects, toFolderName(folder)), notes)
  takeOverOnce(join(projects, folder.replace(/[^A-Za-z0-9]+/g, '-').replace(/^-/, '')), notes)
  return {
    userMemoryFile: join(getOrvanConfigDir(), 'ORVAN.md'),
    projectMemoryFile: join(projectRoot, 'ORVAN.md'),
    autoMemoryDir: join(notes, 'memory'),
  }
}
