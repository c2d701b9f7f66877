import { existsSync } from 'node:fs'
import { join } from 'node:path'

let root: string | undefined

/** Where the app's own files lie; each program says so at its start. */
export function setBundledAssetsRoot(folder: string): void {
  root = folder
}

/** The folder of that name among the resources shipped with the app, if there is one. */
export function getBundledAssetsDir(subfolder: string): string | undefined {
  const current = process.cwd()
  return [
    ...(root ? [join(root, 'resources', subfolder)] : []),
    join(current, 'resources', subfolder),
    join(current, 'dist', 'resources', subfolder),
  ].find((folder) => existsSync(folder))
}
