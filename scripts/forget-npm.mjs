// The surroundings that the user has in a terminal, which `npm start` changes. On Node's built-ins alone.
import { readFileSync } from 'node:fs'
import { delimiter, dirname, join, resolve, sep } from 'node:path'

/** What npm tells every script, whatever the user has set. */
const ALWAYS_TOLD =
  /^(INIT_CWD|NODE|COLOR|npm_(?!config_).*|npm_config_(cache|globalconfig|global_prefix|init_module|local_prefix|loglevel|node_gyp|noproxy|npm_version|user_agent|userconfig))$/

/**
 * Takes out what npm has added for its script: the agent's commands would get it in every project. There the app's own
 * `eslint` would come before the user's, the user's `.npmrc` would count more than the project's, also for where a package
 * is published, and nvm would refuse to change the version. Variables that the user has exported stay.
 */
export function forgetNpm(root, env = process.env) {
  const { npm_execpath: npm, npm_node_execpath: node } = env
  if (!npm || !node) return
  const files = [env.npm_config_userconfig, env.npm_config_globalconfig, join(dirname(npm), '..', 'npmrc')]
  const stored = files.filter(Boolean).flatMap(readNames)
  // Of `npm --prefix <the app's folder> start`, `npm install -g` would install there.
  const prefixes = [dirname(dirname(node)), env.npm_config_local_prefix]
  if (prefixes.includes(env.npm_config_prefix)) stored.push('npm_config_prefix')
  // With `omit=dev` npm itself sets this, and the agent's `npm install` would leave out what a project is built with.
  if (/\bdev\b/.test(env.npm_config_omit)) delete env.NODE_ENV
  for (const name of Object.keys(env)) {
    const isUnset = name.startsWith('npm_config_') && env[name] === ''
    if (ALWAYS_TOLD.test(name) || stored.includes(name) || isUnset) delete env[name]
  }
  const parts = resolve(root).split(sep)
  const added = parts.map((_, i) => [...parts.slice(0, i + 1), 'node_modules', '.bin'].join(sep))
  env.PATH = env.PATH.split(delimiter)
    .filter((folder) => !added.includes(folder) && !folder.endsWith('node-gyp-bin'))
    .join(delimiter)
}

/** Of the settings in an `.npmrc`, as variables. One that can't be read npm has passed over, too. */
function readNames(file) {
  try {
    // The first line may begin with a byte order mark, which is a blank here.
    const names = readFileSync(file, 'utf8').match(/^\s*[\w-]+(?=[ \t]*(\[\][ \t]*)?(=|$))/gm) ?? []
    return names.map((name) => `npm_config_${name.trim().replaceAll('-', '_')}`)
  } catch {
    return []
  }
}
