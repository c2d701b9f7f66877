/*
 * Looks for a Chromium-based browser and gives the path of the first candidate that may be
 * executed. A browser named in the settings is the only one tried, and failing to find it is an
 * error, not a reason to take another.
 */
import { accessSync, constants } from 'node:fs'
import { delimiter, isAbsolute, join } from 'node:path'
import { ShellError } from './shell-types'

/**
 * The order is the preference, here and in the lists for the other systems.
 */
const COMMANDS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
]

const MAC_APPS = ['Google Chrome', 'Chromium', 'Microsoft Edge']
const WINDOWS_PROGRAMS = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Chromium\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
]

/** `wanted`, a command or a path from the settings, goes before what is found on the machine. */
export function findBrowser(wanted?: string): string {
  const found = (wanted ? findWanted(wanted) : undefined) ?? candidates().find(isProgram)
  if (found) return found
  const install =
    process.platform === 'linux'
      ? 'sudo apt-get install chromium'
      : process.platform === 'darwin'
        ? 'brew install --cask chromium'
        : 'winget install Google.Chrome'
  throw new ShellError(
    `The app shows its windows with Chromium, Chrome or Edge, and none was found. Install one, for example with:\n\n  ${install}\n`,
  )
}

function findWanted(wanted: string): string {
  const found = (isAbsolute(wanted) ? [wanted] : onPath([wanted])).find(isProgram)
  if (found) return found
  throw new ShellError(`The browser that the settings name, ${wanted}, is not a program on this machine.`)
}

function candidates(): string[] {
  if (process.platform === 'darwin') {
    return MAC_APPS.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`)
  }
  if (process.platform === 'win32') {
    // A variable that is not set is skipped, as there is no folder to join to.
    const folders = [process.env.ProgramFiles, process.env['ProgramFiles(x86)'], process.env.LOCALAPPDATA]
    return folders.flatMap((folder) => (folder ? WINDOWS_PROGRAMS.map((path) => join(folder, path)) : []))
  }
  return onPath(COMMANDS)
}

function onPath(commands: string[]): string[] {
  // An empty entry would give a path relative to the current folder, so it is dropped.
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  // The command outranks the folder: `chromium` in the last folder of the path wins over
  // `google-chrome` in the first.
  return commands.flatMap((command) => folders.map((folder) => join(folder, command)))
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
