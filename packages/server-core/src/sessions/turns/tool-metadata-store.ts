import { isRecord } from '@lumet/core/is-record'
import { debug } from '@lumet/core/scoped-logger'
import { atomicWriteFileSync } from '@lumet/shared/utils/json-files'
import { loadStoredJson } from '@lumet/shared/utils/stored-json'
import { join } from 'node:path'

type MetadataFile = Record<string, unknown>

/** Ids of tool calls are unique among all sessions. */
const known = new Map<string, unknown>()
let currentFolder: string | undefined

/**
 * What is known of each tool call beside its messages, kept in the session's folder. The current folder is that of the
 * session which last made an agent or began a turn; whoever knows its own folder names it.
 */
export const toolMetadataStore = {
  setSessionDir(folder: string): void {
    currentFolder = folder
    for (const [id, metadata] of Object.entries(readFrom(folder))) known.set(id, metadata)
  },

  set(toolUseId: string, metadata: unknown): void {
    known.set(toolUseId, metadata)
    changeFile((file) => ({ ...file, [toolUseId]: metadata }))
  },

  get(toolUseId: string, sessionFolder: string | undefined = getCurrentFolder()): unknown {
    if (!known.has(toolUseId) && sessionFolder) {
      const file = readFrom(sessionFolder)
      if (Object.hasOwn(file, toolUseId)) known.set(toolUseId, file[toolUseId])
    }
    return known.get(toolUseId)
  },

  delete(toolUseId: string): void {
    known.delete(toolUseId)
    changeFile(({ [toolUseId]: _deleted, ...rest }) => rest)
  },

  get size(): number {
    return known.size
  },
}

function getCurrentFolder(): string | undefined {
  return currentFolder ?? process.env.LUMET_SESSION_DIR
}

function readFrom(folder: string): MetadataFile {
  try {
    return readFile(folder)
  } catch (error) {
    debug(`[toolMetadataStore.read] Failed for dir=${folder}:`, error)
    return {}
  }
}

function readFile(folder: string): MetadataFile {
  return loadStoredJson<MetadataFile>(join(folder, 'tool-metadata.json'), isRecord) ?? {}
}

function changeFile(change: (file: MetadataFile) => MetadataFile): void {
  const folder = getCurrentFolder()
  if (!folder) return
  const path = join(folder, 'tool-metadata.json')
  try {
    atomicWriteFileSync(path, JSON.stringify(change(readFile(folder))))
  } catch (error) {
    debug(`[toolMetadataStore.write] Failed for file=${path}:`, error)
  }
}
