import { spawn, type ChildProcess } from 'node:child_process'
import { readlinkSync, rmSync } from 'node:fs'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Readable, Writable } from 'node:stream'
import { endWithApp } from '@lumet/shared/utils/end-with-app'
import { turnOffOffers } from './browser-preferences'
import { DebuggerPipe } from './debugger-pipe'
import { ShellError } from './shell-types'
import { utf8Environment } from './utf8-environment'

const FLAGS = [
  // It would compile the pages' code anew at each start, though it keeps a compiled copy.
  '--disable-features=BackgroundResourceFetch',
  '--remote-debugging-pipe',
  // It would write down what pages store once a minute, and a crash or power cut take what was typed since.
  '--enable-aggressive-domstorage-flushing',
  '--profile-directory=Default',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-quic',
  '--hide-crash-restore-bubble',
  // After a power cut it begins damaged files anew, and would ask the user to sign out of a browser that nobody knows of.
  '--noerrdialogs',
]

const ERROR_TEXT_LIMIT = 4000
/** A weak machine that is busy takes long to write down what was typed last. */
const CLOSE_LIMIT_MS = 15_000
const TAKE_OVER_ATTEMPTS = 50
const TAKE_OVER_DELAY_MS = 100

export interface BrowserCommand {
  program: string
  profile: string
  flags: string[]
}

export interface BrowserEnd {
  /** False when another browser of the same profile has taken over the command. */
  failed: boolean
  errorText: string
}

export interface BrowserProcess {
  debugger: DebuggerPipe
  ended: Promise<BrowserEnd>
  kill: () => void
}

/** Lets the browser write down what its pages stored. */
export async function endBrowser({ debugger: pipe, ended, kill }: BrowserProcess): Promise<void> {
  pipe.send('Browser.close').catch(() => {
    // It has ended by itself.
  })
  const timer = setTimeout(kill, CLOSE_LIMIT_MS)
  await ended
  clearTimeout(timer)
}

/**
 * On Linux the browser's own languages are often packages apart. Without them it would tell its pages, and so the app at
 * its first start, that the user reads English, and as in Britain where they are from India. It keeps what it was told.
 */
function languageFlags(): string[] {
  const { locale } = Intl.DateTimeFormat().resolvedOptions()
  // Node knows no language where LC_ALL is set to nothing, as in many a login script; the browser does.
  if (process.platform !== 'linux' || locale === 'und') return []
  return [`--accept-lang=${new Intl.Locale(locale).baseName}`]
}

/**
 * Starts a browser on a profile folder. When one runs on that folder already, it takes over the command
 * and this process ends at once. Either way no browser outlives the app: each ends when its pipe does, or is ended.
 */
export function startBrowser({ program, profile, flags }: BrowserCommand): BrowserProcess {
  const child = spawn(
    program,
    [`--user-data-dir=${profile}`, ...FLAGS, ...languageFlags(), ...rootFlags(), ...flags],
    {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      env: utf8Environment(),
      // Ctrl+C in the terminal is for the app alone: it closes its windows after it has saved.
      detached: process.platform !== 'win32',
      windowsHide: true,
    },
  )
  endWithApp(child)
  let errorText = ''
  child.stderr!.on('data', (chunk: Buffer) => {
    errorText = (errorText + chunk.toString()).slice(-ERROR_TEXT_LIMIT)
  })
  return {
    debugger: new DebuggerPipe(child.stdio[3] as Writable, child.stdio[4] as Readable),
    ended: new Promise((resolve) => {
      child.once('error', (error) => resolve({ failed: true, errorText: error.message }))
      child.once('close', (code) => resolve({ failed: code !== 0, errorText }))
    }),
    kill: () => killWithHelpers(child),
  }
}

/** Its end is only told once nobody holds its output any more: helpers that hang as well would keep it back for ever. */
function killWithHelpers(child: ChildProcess): void {
  try {
    if (process.platform === 'win32') child.kill('SIGKILL')
    else process.kill(-child.pid!, 'SIGKILL')
  } catch {
    // All have ended.
  }
}

/**
 * Starts a browser that must be the only one of its profile. One that an app just killed has left behind
 * is about to end, and is waited for.
 */
export async function startOnlyBrowser(
  command: BrowserCommand,
  prepare: (browser: BrowserProcess) => Promise<unknown>,
): Promise<BrowserProcess> {
  unlockProfile(command.profile)
  turnOffOffers(command.profile)
  for (let attempt = 0; attempt < TAKE_OVER_ATTEMPTS; attempt++) {
    const browser = startBrowser(command)
    const isReady = await prepare(browser).then(
      () => true,
      () => false,
    )
    if (isReady) return browser
    const { failed, errorText } = await browser.ended
    if (NO_LINKS.test(errorText)) throw new ShellError(profileNeedsOtherDrive(command.profile))
    if (errorText.includes('Failed to create socket directory')) throw new ShellError(noTemporaryFolder())
    // Without windows, a browser refuses the command instead of taking it over.
    if (failed && !/process_?singleton/i.test(errorText)) throw browserFailure(errorText)
    await sleep(TAKE_OVER_DELAY_MS)
  }
  throw new ShellError(
    `Another browser uses ${command.profile} and does not end. Please close it and start the app again.`,
  )
}

/**
 * A browser that was killed leaves its lock behind, with the machine's name in it. After a change of that name, as each
 * new container has one, no browser would start on the profile again. The app itself runs only once on the folder.
 */
function unlockProfile(profile: string): void {
  const lock = join(profile, 'SingletonLock')
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock)
  } catch {
    // Nothing is locked.
  }
}

export function browserFailure(errorText: string): ShellError {
  if (/Missing X server|cannot open display|Failed to connect to Wayland/i.test(errorText)) {
    return new ShellError(NO_DISPLAY)
  }
  return new ShellError(`The browser that shows the app's windows could not start:\n\n${errorText.trim()}`)
}

/** A browser locks its profile by a link, which FAT and some network drives can't hold: not made, permitted, or supported. */
const NO_LINKS = /Failed to create .*SingletonLock: .*\((?:38|1|95)\)/

const noTemporaryFolder = () =>
  `The browser that shows the app's windows can't write to the temporary folder ${tmpdir()}. Make room there, or set TMPDIR to another folder.`

const profileNeedsOtherDrive = (profile: string) =>
  `The browser that shows the app's windows can't work on the drive of ${profile}. Set LUMET_USER_DATA_DIR to a folder on another drive: windows keep their state there, while your settings and chats stay where they are.`

export const NO_DISPLAY = `There is no display for the app's windows. Start it on a desktop, with a screen in memory, or without windows:

  xvfb-run -a npm start
  LUMET_HEADLESS=1 npm start

xvfb-run comes with: sudo apt-get install xvfb`

/** Chromium refuses to run as root with its sandbox; the second flag keeps its warning bar away. */
function rootFlags(): string[] {
  return process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []
}
