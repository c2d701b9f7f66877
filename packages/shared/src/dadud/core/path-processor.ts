/*
 * Gathers the app's path functions in one object and adds two questions about configuration files:
 * whether a path is one, and in which format it is written. The first looks at the whole path
 * after expanding and normalizing it, the second at the file's name alone.
 */
import { homedir } from 'node:os'
import { basename, dirname, isAbsolute, resolve } from 'node:path'
import { USER_FOLDER_NAME } from '../../config/user-folder'
import {
  expandPath,
  normalizePath,
  normalizePathForComparison,
  pathStartsWith,
  toPortablePath,
} from '../../utils/paths'

/**
 * The name becomes part of regular expressions, where a bare dot would match any character.
 */
const APP_FOLDER = USER_FOLDER_NAME.replace('.', '\\.')

/** Files that a malformed write would break for the program that reads them. */
const CONFIG_FILE_PATTERNS: readonly RegExp[] = [
  `${APP_FOLDER}/.*/(config|permissions|theme|guide|labels|statuses)\\.json$`,
  `${APP_FOLDER}/config\\.json$`,
  `${APP_FOLDER}/preferences\\.json$`,
  `${APP_FOLDER}/.*/SKILL\\.md$`,
  'package\\.json$',
  'tsconfig\\.json$',
  '\\.eslintrc(\\.json)?$',
  '\\.prettierrc(\\.json)?$',
  'pyproject\\.toml$',
  'Cargo\\.toml$',
  '\\.env($|\\..+)',
].map((pattern) => new RegExp(pattern, process.platform === 'win32' ? 'i' : ''))

/**
 * The first match wins: ".env.json" is json, while ".env.local" gets as far as env.
 */
const TYPES: readonly [RegExp, string][] = [
  [/\.json$/, 'json'],
  [/\.toml$/, 'toml'],
  [/\.ya?ml$/, 'yaml'],
  [/^\.env/, 'env'],
  [/\.md$/, 'md'],
]

/** An agent's view of paths: those of the whole app, beside what it has to know of configuration files. */
export class PathProcessor {
  /**
   * Serves getHomeDir and expandTilde; expandPath is the app's own function and is not handed this
   * folder.
   */
  private readonly homeDir: string

  readonly expandPath = expandPath
  readonly normalize = normalizePath
  readonly normalizeForComparison = normalizePathForComparison
  readonly toPortable = toPortablePath
  readonly isWithinDirectory = pathStartsWith
  readonly getBasename = (path: string) => basename(path)
  readonly getDirname = dirname
  readonly isAbsolute = isAbsolute
  readonly resolve = resolve

  constructor(options: { homeDir?: string } = {}) {
    this.homeDir = options.homeDir ?? homedir()
  }

  getHomeDir(): string {
    return this.homeDir
  }

  /** Nothing but a tilde that stands alone or before a slash. */
  expandTilde(path: string): string {
    return path === '~' || path.startsWith('~/') ? this.homeDir + path.slice(1) : path
  }

  isConfigFile(path: string): boolean {
    // The patterns are written with forward slashes, so the path has to be normalized before they
    // are tested.
    const file = normalizePathForComparison(expandPath(path))
    return CONFIG_FILE_PATTERNS.some((pattern) => pattern.test(file))
  }

  getConfigPatterns(): RegExp[] {
    // A new array, so that a caller who adds or removes patterns does not change what isConfigFile
    // tests.
    return [...CONFIG_FILE_PATTERNS]
  }

  getConfigType(path: string): string | undefined {
    const name = basename(path).toLowerCase()
    return TYPES.find(([pattern]) => pattern.test(name))?.[1]
  }
}
