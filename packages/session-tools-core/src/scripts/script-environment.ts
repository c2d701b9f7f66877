/*
 * Makes the variables for a script's process: the sanitized environment of the app, with the
 * folders for temporary files and caches moved into the data folder. With dataPath /s/data,
 * TMPDIR, TMP and TEMP all become /s/data/.tmp, which is created on the way.
 */
import { createSanitizedEnv } from '@lumet/shared/mcp/blocked-env'
import { mkdirSync } from 'node:fs'
import { resolve } from 'node:path'
import type { ScriptLanguage } from './script-runtime'

/** Variables by the folder that they name: a script can write in its session's data folder only. */
const FOLDERS = { '.tmp': ['TMPDIR', 'TMP', 'TEMP'] }
const PYTHON_FOLDERS = {
  '.uv-cache': ['UV_CACHE_DIR'],
  '.cache': ['XDG_CACHE_HOME'],
  '.pycache': ['PYTHONPYCACHEPREFIX'],
}

export function createScriptRuntimeEnv(language: ScriptLanguage, dataPath: string): Record<string, string> {
  const folders = { ...FOLDERS, ...(language === 'python3' && PYTHON_FOLDERS) }
  const own = Object.entries(folders).flatMap(([name, variables]) => {
    const folder = resolve(dataPath, name)
    mkdirSync(folder, { recursive: true })
    return variables.map((variable) => [variable, folder] as const)
  })
  // The own folders come last, so they override inherited values.
  return { ...createSanitizedEnv(), ...Object.fromEntries(own) }
}
