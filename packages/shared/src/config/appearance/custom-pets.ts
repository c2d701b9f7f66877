/*
 * Turns the folders in the pets directory into entries whose sprite sheet is embedded as a data
 * URL. `loadCustomPets` hands each folder with a manifest to `loadPet`, where both undefined and
 * an exception leave out that one pet. Nothing is cached, so each call reads the disk again.
 */
import { existsSync, readdirSync, readFileSync, realpathSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { debug } from '@lumet/core/scoped-logger'
import type { CustomPetEntry } from '../../protocol/app-requests'
import { getOrvanConfigDir } from '../../utils/orvan-config-dir'
import { getFileType, getMimeType } from '../../utils/file-attachments'
import { readJsonFileSync } from '../../utils/json-files'
import { isPathInsideOrEqual } from '../../utils/paths'

/**
 * Applies to the file. As base64 it grows by a third, to about 16 MiB.
 */
export const MAX_SPRITESHEET_BYTES = 12 * 1024 * 1024

export function getPetsDir(): string {
  return join(getOrvanConfigDir(), 'pets')
}

/** The pets that the user dropped into the pets folder. One that can't be used is left out. */
export function loadCustomPets(): CustomPetEntry[] {
  let names: string[]
  try {
    names = readdirSync(getPetsDir())
  } catch {
    return []
  }
  return names
    .filter((name) => !name.startsWith('.') && existsSync(join(getPetsDir(), name, 'pet.json')))
    .flatMap((name) => {
      try {
        return loadPet(join(getPetsDir(), name), name) ?? []
      } catch (error) {
        debug(`[pets] Skipping ${name}:`, error)
        return []
      }
    })
}

function loadPet(folder: string, folderName: string): CustomPetEntry | undefined {
  const manifest = readJsonFileSync(join(folder, 'pet.json')) as Record<string, unknown>
  // A missing, null or empty value gets the default, and any other type throws. Blank text is
  // kept, which is why the id is checked again below.
  const text = (key: string, whenEmpty: string): string => {
    const value = manifest[key] ?? ''
    if (typeof value !== 'string') throw new Error(`${key} is not a text`)
    return value || whenEmpty
  }
  const spritesheet = resolve(folder, text('spritesheetPath', 'spritesheet.webp'))
  // A pet may come from anyone: neither its path nor a link may reach a file outside its folder.
  if (!isPathInsideOrEqual(folder, spritesheet)) return undefined
  // Both sides are resolved, so a pets folder that is itself reached through a link still works. A
  // missing sheet throws here, and the pet is skipped.
  if (!isPathInsideOrEqual(realpathSync(folder), realpathSync(spritesheet))) return undefined
  // The size is checked before the file is read into memory.
  if (getFileType(spritesheet) !== 'image' || statSync(spritesheet).size > MAX_SPRITESHEET_BYTES)
    return undefined
  const id = text('id', folderName)
  if (!id.trim()) return undefined
  return {
    id: id.trim(),
    displayName: text('displayName', id).trim(),
    description: text('description', '').trim(),
    spritesheetDataUrl: `data:${getMimeType(spritesheet)};base64,${readFileSync(spritesheet, 'base64')}`,
  }
}
