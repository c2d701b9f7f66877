/*
 * Decides which program runs a script of a given language. A variable set by the user comes first,
 * then a program bundled with the app, then the search path, which a packaged app doesn't use.
 * Each call looks at the environment and the disk anew, and throws an error with advice when
 * nothing fits. findScriptLanguages uses the same lookup, so a language it lists was resolvable at
 * that moment.
 */
import { resolveBinaryOnPath, withExe } from '@lumet/shared/utils/find-program'
import { existsSync } from 'node:fs'
import { isAbsolute, join, resolve } from 'node:path'
import * as z from 'zod'

export const ScriptLanguage = z.enum(['python3', 'node', 'bun'])
/**
 * Shares its name with the schema above: one is the value that checks input, the other the type.
 */
export type ScriptLanguage = z.infer<typeof ScriptLanguage>

export interface ScriptRuntime {
  command: string
  /** Stand before the script's path. */
  argsPrefix: string[]
  source: 'env' | 'bundled' | 'path'
}

interface RuntimeKind {
  name: string
  program: string
  variable: string
  /** Under the folder of the app's resources. */
  folder: string
  argsPrefix: string[]
  /** How the user can get it. */
  advice: string
}

export const PYTHON_VERSION = '3.12'

/**
 * Keyed by the language, so a new one in the enum won't compile until it has an entry here.
 */
const KINDS: Record<ScriptLanguage, RuntimeKind> = {
  python3: {
    name: 'Python',
    program: 'uv',
    variable: 'LUMET_UV',
    folder: join('resources', 'bin', `${process.platform}-${process.arch}`),
    // Else it would set up the project that a workspace may hold.
    argsPrefix: ['run', '--no-project', '--python', PYTHON_VERSION],
    advice: 'uv was not found. Configure LUMET_UV or install uv on PATH.',
  },
  node: {
    name: 'Node',
    program: 'node',
    variable: 'LUMET_NODE',
    folder: join('vendor', 'node'),
    argsPrefix: [],
    advice: 'configure LUMET_NODE or install node on PATH.',
  },
  bun: {
    name: 'Bun',
    program: 'bun',
    variable: 'LUMET_BUN',
    folder: join('vendor', 'bun'),
    argsPrefix: [],
    advice: 'configure LUMET_BUN or install bun on PATH.',
  },
}

/** Finds what runs a script. An installed app takes no program from the search path. */
export function resolveScriptRuntime(language: ScriptLanguage): ScriptRuntime {
  const kind = KINDS[language]
  const { name, program, argsPrefix, advice } = kind
  const isPackaged = ['1', 'true'].includes(process.env.LUMET_IS_PACKAGED ?? '')
  const named = process.env[kind.variable]
  // A variable that is set rules out the other sources. If it holds a bare name that isn't on the
  // search path, the error below is thrown even where a bundled program exists. An empty value
  // counts as unset.
  if (named) {
    const command = isPackaged ? validatePackagedEnvRuntime(named, kind) : findNamed(named)
    if (command) return { command, argsPrefix, source: 'env' }
  } else {
    const bundled = findBundled(kind)
    if (bundled) return { command: bundled, argsPrefix, source: 'bundled' }
    const found = isPackaged ? undefined : resolveBinaryOnPath(program)
    if (found) return { command: found, argsPrefix, source: 'path' }
  }
  throw new Error(
    isPackaged
      ? `${name} runtime unavailable in packaged app: ${program} was not found in env or bundled resources.`
      : `${name} runtime unavailable: ${advice}`,
  )
}

/** Those that can run here. */
export function findScriptLanguages(): ScriptLanguage[] {
  // The result object counts as true; a runtime that can't be resolved throws and drops its
  // language.
  return ScriptLanguage.options.filter((language) => {
    try {
      return resolveScriptRuntime(language)
    } catch {
      return false
    }
  })
}

/**
 * A name such as node, with no slash or backslash, which could only be looked up on the search
 * path.
 */
const isBareName = (value: string) => !isAbsolute(value) && !/[/\\]/.test(value)

function findNamed(value: string): string | undefined {
  return isBareName(value) ? resolveBinaryOnPath(value) : value
}

/**
 * Throws rather than returning undefined, so that the message can name the bad value.
 */
function validatePackagedEnvRuntime(value: string, { name, program }: RuntimeKind): string {
  const label = program === 'uv' ? 'Python/uv' : name
  if (isBareName(value)) {
    throw new Error(
      `${label} runtime from env is not an absolute/bundled path (${value}). Packaged builds do not allow PATH-based runtime resolution. Configure an absolute LUMET_* path or ship a bundled runtime.`,
    )
  }
  const path = resolve(value)
  if (existsSync(path)) return path
  throw new Error(
    `${label} runtime from env does not exist: ${path}. Configure a valid absolute LUMET_* path or ship a bundled runtime.`,
  )
}

function findBundled({ folder, program }: RuntimeKind): string | undefined {
  const { LUMET_RESOURCES_BASE, LUMET_APP_ROOT, LUMET_RESOURCES_PATH } = process.env
  const installed = LUMET_RESOURCES_PATH && join(LUMET_RESOURCES_PATH, 'app')
  // The first existing file wins, in this order; unset or empty bases are skipped. With
  // LUMET_RESOURCES_PATH=/opt/x, node is looked for on Linux at /opt/x/app/vendor/node/node.
  return [LUMET_RESOURCES_BASE, LUMET_APP_ROOT, installed]
    .flatMap((base) => (base ? resolve(base, folder, withExe(program)) : []))
    .find((path) => existsSync(path))
}
