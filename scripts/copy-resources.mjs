import { cpSync, rmSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { ROOT } from './setup.mjs'

/** The warehouse server's Python runtime, which exists once for Windows and once for all others. */
const WINDOWS_RUNTIME = ['python-runtime-win', 'lib-win', '.venv-win']
const OTHER_RUNTIME = ['python-runtime', 'lib']

function isForTarget(path, targetPlatform) {
  const folders = path.split(/[/\\]/)
  if (folders.includes('__pycache__')) return false
  if (!folders.includes('tavrel-mcp-server')) return true
  const left = targetPlatform === 'win32' ? OTHER_RUNTIME : WINDOWS_RUNTIME
  return !folders.some((folder) => left.includes(folder))
}

/** Puts the files that ship with the app beside the built code; what was deleted since goes away there too. */
export function copyResources() {
  const source = join(ROOT, 'resources')
  const target = join(ROOT, 'build', 'resources')
  const platform = process.env.LUMET_TARGET_PLATFORM || process.platform
  rmSync(target, { recursive: true, force: true })
  cpSync(source, target, {
    recursive: true,
    verbatimSymlinks: true,
    filter: (path) => isForTarget(`resources${sep}${relative(source, path)}`, platform),
  })
}
