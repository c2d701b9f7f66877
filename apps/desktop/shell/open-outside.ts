import { spawn } from 'node:child_process'
import { dirname, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { showInFileManager } from './session-bus'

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
    const child = spawn(command, args, { stdio: ['ignore', 'ignore', 'pipe'], detached: true })
    let errorText = ''
    child.stderr.on('data', (chunk: Buffer) => (errorText += chunk.toString()))
    child.once('error', (error) => resolve(`${command} could not be started: ${error.message}`))
    child.once('exit', (code) =>
      resolve(code ? errorText.trim() || `${command} failed with code ${code}` : ''),
    )
    child.unref()
  })
}
