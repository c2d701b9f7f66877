/*
 * Reads a skill's folder from disk into a tree, calling itself for each subfolder.
 */
import type { SkillFile } from '@lumet/shared/protocol/contracts/skills'
import { lstatSync, readdirSync } from 'node:fs'
import { join } from 'node:path'

/** Everything in a skill's folder but hidden files, folders first. */
export function scanSkillDirectory(folder: string): SkillFile[] {
  return readdirSync(folder, { withFileTypes: true })
    .filter(({ name }) => !name.startsWith('.'))
    .map((entry): SkillFile => {
      const { name } = entry
      const path = join(folder, name)
      // A link counts as a file even if it leads to a folder, so links can't cause a loop. lstat
      // measures the link itself and works without its target.
      return entry.isDirectory()
        ? { name, type: 'directory', children: scanSkillDirectory(path) }
        : { name, type: 'file', size: lstatSync(path).size }
    })
    .sort((a, b) => a.type.localeCompare(b.type) || a.name.localeCompare(b.name))
}
