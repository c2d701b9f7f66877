import { isPathWithinDirectory } from '@lumet/shared/utils/path-containment'
import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { Refusal } from '../session-tool'

/** The paths of the files that a script may be given; throws, in the agent's words, for any other. */
export function resolveInputFiles(
  files: string[],
  { sessionPath, folders, place }: { sessionPath: string; folders: string[]; place: string },
): string[] {
  return files.map((file) => {
    const path = resolve(sessionPath, file)
    if (!folders.some((folder) => isPathWithinDirectory(path, folder))) {
      throw new Refusal(`inputFile must be within the ${place}. Got: ${file}`)
    }
    if (!existsSync(path)) throw new Refusal(`input file not found: ${file}`)
    return path
  })
}
