import { spawn } from 'node:child_process'
import { dirname, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { showInFileManager } from './session-bus'

const STILL_OPEN_AFTER_MS = 3000
const XDG_OPEN_ERRORS: Record<number, string> = {
  2: 'The file does not exist.',
  3: 'No program was found that opens it.',
  4: 'The program that opens it failed.',
}

/** The system's own command that opens an address or a file with its default program. */
function opener(target: string): [string, string[]] {
  if (process.platform === 'darwin') return ['open', [target]]
  if (process.platform === 'win32') return ['rundll32', ['url.dll,FileProtocolHandler', target]]
  return ['xdg-open', [target]]
}

export async function openExternal(url: string): Promise<void> {
  // A whole address can't be taken for an option.
  const failure = await run(...opener(new URL(url).href))
  if (failure) throw new Error(failure)
}

export function openPath(path: string): Promise<string> {
  return run(...opener(resolve(path)))
}

export async function showItem(path: string): Promise<void> {
  const file = resolve(path)
  if (process.platform === 'darwin') return void run('open', ['-R', file])
  if (process.platform === 'win32') return void run('explorer', [`/select,${file}`])
  const isShown = await showInFileManager(pathToFileURL(file).href)
  // Not every file manager can select an item.
  if (!isShown) await openPath(dirname(file))
}

/** Gives the error text, empty when the command did its work. */
function run(command: string, args: string[]): Promise<string> {
  return new Promise((resolve) => {
    // Some systems run the opened program as this very command: it must outlive the app, and needs no pipe to it.
    const child = spawn(command, args, { stdio: 'ignore', detached: true })
    const timer = setTimeout(() => resolve(''), STILL_OPEN_AFTER_MS)
    const finish = (errorText: string) => {
      clearTimeout(timer)
      resolve(errorText)
    }
    child.once('error', (error) => finish(`${command} could not be started: ${error.message}`))
    child.once('exit', (code) =>
      finish(code ? (XDG_OPEN_ERRORS[code] ?? `${command} failed with code ${code}.`) : ''),
    )
    child.unref()
  })
}
