import { existsSync } from 'node:fs'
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

/** Gives where the notes lie now: a program that has one of them open may keep them where they were. */
function takeOver(formerPath: string, path: string): string {
  try {
    takeOverOnce(formerPath, path)
  } catch {
    // Else another engine was faster.
    if (existsSync(formerPath)) return formerPath
  }
  return path
}

/**
 * The project's notes are still its own when the whole home folder has moved. Those that it kept under another name
 * before come along.
 */
export function getMemoryPaths(projectRoot: string): OrvanMemoryPaths {
  const folder = resolve(projectRoot)
  const projects = join(getOrvanConfigDir(), 'projects')
  const place = (name: string) => join(projects, name)
  const named = takeOver(place(toFolderName(folder)), place(toFolderName(toPortablePath(folder))))
  const notes = takeOver(place(folder.replace(/[^A-Za-z0-9]+/g, '-').replace(/^-/, '')), named)
  return {
    userMemoryFile: join(getOrvanConfigDir(), 'ORVAN.md'),
    projectMemoryFile: join(projectRoot, 'ORVAN.md'),
    autoMemoryDir: join(notes, 'memory'),
  }
}
