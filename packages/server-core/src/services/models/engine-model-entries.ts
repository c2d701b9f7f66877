import { isRecord } from '@lumet/core/is-record'
import { noteFormerModels } from '@lumet/shared/dadud/former-models'
import { getOrvanConfigDir } from '@lumet/shared/utils/orvan-config-dir'
import { withFileLockSync } from '@lumet/shared/utils/file-lock'
import { keepGoodCopy } from '@lumet/shared/utils/good-copy'
import { atomicWriteFileSync, readJsonFileSync, safeJsonParse } from '@lumet/shared/utils/json-files'
import { readTextIfPresent } from '@lumet/shared/utils/stored-json'
import { existsSync } from 'node:fs'
import { join } from 'node:path'

/** One model of a provider that the user connected, as the engine's settings file lists it. */
export interface EngineModelEntry {
  id: string
  name?: string
  baseUrl?: string
  /** Names the member of the settings' `env` that holds the key. */
  envKey?: string
  [member: string]: unknown
}

const getSettingsPath = () => join(getOrvanConfigDir(), 'settings.json')

/** Raises when there is a file that can't be read. */
export function readEngineModelEntries(): EngineModelEntry[] {
  const text = readTextIfPresent(getSettingsPath())
  return text === undefined ? [] : entriesOf(safeJsonParse(text))
}

/** Also forgets their keys, unless another entry uses them. Raises when the file can't be read or written. */
export function removeEngineModelEntries(modelIds: readonly string[]): void {
  const path = getSettingsPath()
  if (!existsSync(path)) throw new Error('settings.json not found')
  withFileLockSync(path, () => {
    const settings = readJsonFileSync(path)
    if (!isRecord(settings)) throw new Error('settings.json holds no settings')
    const entries = entriesOf(settings)
    const kept = entries.filter(({ id }) => !modelIds.includes(id))
    const removed = entries.filter(({ id }) => modelIds.includes(id))
    if (removed.length === 0) return
    noteFormerModels(settings, removed)
    settings.modelProviders = { ...(settings.modelProviders as object), openai: kept }
    const { env } = settings
    if (isRecord(env)) {
      for (const { envKey } of removed) {
        if (envKey && !kept.some((entry) => entry.envKey === envKey)) delete env[envKey]
      }
    }
    const text = `${JSON.stringify(settings, null, 2)}\n`
    atomicWriteFileSync(path, text)
    keepGoodCopy(path, text)
  })
}

function entriesOf(settings: unknown): EngineModelEntry[] {
  const providers = isRecord(settings) ? settings.modelProviders : undefined
  const entries: unknown = isRecord(providers) ? providers.openai : undefined
  return Array.isArray(entries) ? (entries.filter(isRecord) as EngineModelEntry[]) : []
}
