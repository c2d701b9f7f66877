import { existsSync } from 'node:fs'
import { delimiter, dirname, join, sep } from 'node:path'

/**
 * Version managers such as nodenv, asdf and mise have a folder of "shims" on the search path, which run the version that
 * a project asks for. What a shim has started, as this app, has the folders of its own versions before them: without
 * this, agents' commands would run on the app's Node in every project.
 */
export function withProjectVersions(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const folders = env.PATH?.split(delimiter) ?? []
  const shims = folders.find((folder) => /[\\/]shims$/.test(folder) && existsSync(join(folder, 'node')))
  if (!shims) return env
  const own = dirname(process.execPath)
  // Before the shims alone, the system's Node is what a terminal runs, too.
  const isOwnAdded = folders.lastIndexOf(own) > folders.indexOf(shims)
  const ofApp = (folder: string) =>
    (isOwnAdded && folder === own) || (folder !== shims && folder.startsWith(dirname(shims) + sep))
  const place = folders.findIndex(ofApp)
  // What the user has put before both, such as a virtual environment, stays there.
  if (place < 0 || place > folders.indexOf(shims)) return env
  // With it, nodenv would not look for the project's version.
  const { NODENV_VERSION: _version, NODENV_DIR: _folder, ...rest } = env
  return { ...rest, PATH: folders.toSpliced(place, 0, shims).join(delimiter) }
}
