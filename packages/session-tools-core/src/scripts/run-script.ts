import { createSanitizedEnv } from '@lumet/shared/mcp/blocked-env'
import { execFile } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { isolate, type IsolatedCommand } from './isolation'
import { runIsolated, type ScriptRun } from './run-isolated'
import { createScriptRuntimeEnv } from './script-environment'
import {
  PYTHON_VERSION,
  resolveScriptRuntime,
  type ScriptLanguage,
  type ScriptRuntime,
} from './script-runtime'

export const MAX_OUTPUT_CHARS = 20_000
const PYTHON_INSTALL_LIMIT_MS = 5 * 60_000

interface Script {
  language: ScriptLanguage
  script: string
  args: string[]
  stdin?: string
  timeLimitMs: number
  signal?: AbortSignal
}

export interface FinishedScript extends ScriptRun {
  runtime: ScriptRuntime
  isolation: IsolatedCommand
}

/**
 * Runs what the agent wrote, without network or secrets. It reads what the app can read, and writes in the session's
 * data folder only. Undefined, and nothing is run, where the system can't hold it in.
 */
export async function runScript(
  dataPath: string,
  { language, script, args, stdin, timeLimitMs, signal }: Script,
): Promise<FinishedScript | undefined> {
  const runtime = resolveScriptRuntime(language)
  // Not in the data folder, where a script could put a link in its place.
  const folder = join(dirname(dataPath), '.sandbox-scripts')
  const file = join(folder, `${randomUUID()}.${language === 'python3' ? 'py' : 'js'}`)
  const isolation = isolate(runtime.command, [...runtime.argsPrefix, file, ...args], dataPath)
  if (!isolation) return undefined
  if (language === 'python3') await ensurePython(runtime.command)
  const env = createScriptRuntimeEnv(language, dataPath)
  await mkdir(folder, { recursive: true })
  await writeFile(file, script, { flag: 'wx' })
  try {
    const limits = { timeLimitMs, maxOutputChars: MAX_OUTPUT_CHARS }
    const run = await runIsolated(isolation, { cwd: dataPath, env, stdin, signal, ...limits })
    return { ...run, runtime, isolation }
  } finally {
    await rm(file, { force: true })
  }
}

const run = promisify(execFile)

/** Beforehand: inside there is no network to fetch it from. */
async function ensurePython(uv: string): Promise<void> {
  const options = { env: createSanitizedEnv(), timeout: PYTHON_INSTALL_LIMIT_MS }
  try {
    await run(uv, ['python', 'find', '--no-project', PYTHON_VERSION], options)
  } catch {
    await run(uv, ['python', 'install', PYTHON_VERSION], options)
  }
}
