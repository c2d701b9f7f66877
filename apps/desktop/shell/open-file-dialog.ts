/*
 * Runs zenity as a child process and turns what it prints into a list of chosen paths. The
 * arguments are built from the spec, and the exit code decides whether the output counts at all. A
 * successful choice updates the remembered folder, which a later dialog uses when its spec gives
 * no default path.
 */
import { spawn } from 'node:child_process'
import { statSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname } from 'node:path'
import type { FileDialogResult, FileDialogSpec } from '@lumet/shared/protocol/client-capabilities'
import { endWithApp } from '@lumet/shared/utils/end-with-app'
import { utf8Environment } from './utf8-environment'

/** Where something was chosen last: the next choice begins there. */
let lastFolder: string | undefined

/** No path can hold it. */
const SEPARATOR = '\n//\n'

/** Shows the desktop's file dialog. Fails when the machine has no program for it. */
export function showOpenFileDialog(spec: FileDialogSpec): Promise<FileDialogResult> {
  return new Promise((resolve, reject) => {
    const child = spawn('zenity', dialogArguments(spec), {
      stdio: ['ignore', 'pipe', 'ignore'],
      env: utf8Environment(),
    })
    endWithApp(child)
    let output = ''
    child.stdout.on('data', (chunk: Buffer) => (output += chunk.toString()))
    child.once('error', () =>
      reject(new Error('The file dialog needs the program zenity: sudo apt-get install zenity')),
    )
    child.once('close', (code) => {
      // Any exit code but 0 counts as cancelled. The final newline goes before the split, so
      // "/a/x\n//\n/a/y\n" gives "/a/x" and "/a/y"; empty output would split into one empty
      // string, which the filter drops.
      const filePaths = code === 0 ? output.replace(/\n$/, '').split(SEPARATOR).filter(Boolean) : []
      if (filePaths[0]) lastFolder = dirname(filePaths[0])
      resolve({ canceled: filePaths.length === 0, filePaths })
    })
  })
}

function dialogArguments({ title, defaultPath, filters = [], properties = [] }: FileDialogSpec): string[] {
  return [
    '--file-selection',
    `--separator=${SEPARATOR}`,
    ...(title ? [`--title=${title}`] : []),
    `--filename=${startPath(defaultPath || lastFolder || homedir())}`,
    ...(properties.includes('openDirectory') ? ['--directory'] : []),
    ...(properties.includes('multiSelections') ? ['--multiple'] : []),
    ...filters.map(({ name, extensions }) => {
      // With the name "Images", the extensions png and jpg become "Images | *.png *.jpg". The bar
      // divides name from patterns, hence none may stay in the name.
      const patterns = extensions.map((extension) => (extension === '*' ? '*' : `*.${extension}`))
      return `--file-filter=${name.replaceAll('|', ' ')} | ${patterns.join(' ')}`
    }),
  ]
}

/** The dialog opens inside a folder only when its path ends so. */
function startPath(path: string): string {
  // A path that doesn't exist yet gives undefined instead of throwing, and passes unchanged.
  return statSync(path, { throwIfNoEntry: false })?.isDirectory() ? `${path}/` : path
}
