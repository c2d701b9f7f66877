// The app with its windows: `npm start` runs it.
import { join } from 'node:path'
import { waitAtMost } from '@lumet/core/time-limit'
import { APP_VERSION, BRAND } from '@lumet/shared/config/branding'
import { createShell } from '../shell/create-shell'
import { notifyOnDesktop } from '../shell/desktop-notifications'
import { ShellError } from '../shell/shell-types'
import { startDesktopApp } from './desktop-app'
import { getShellFolder, prepareUserDataDir } from './user-data-folder'

const NOTICE_MS = 2000

/** The folder of all that the build makes, and the one that it is made of. */
const buildFolder = join(import.meta.dirname, '..')
const appPath = join(buildFolder, '..')

// Whoever read the output may have gone.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})

const { macIcon, winIcon, linuxIcon } = BRAND.assets
const icon = { darwin: macIcon, win32: winIcon }[process.platform as string] ?? linuxIcon
const app = {
  name: process.env.LUMET_APP_NAME || BRAND.appName,
  id: BRAND.appId,
  iconFile: join(buildFolder, icon),
}

try {
  if (process.platform === 'darwin') (await import('./login-shell-environment')).loadShellEnv()
  prepareUserDataDir()
  const shell = createShell({
    ...app,
    version: APP_VERSION,
    appPath,
    resourcesPath: join(buildFolder, 'resources'),
    pagesFolder: join(buildFolder, 'pages'),
    pageScript: join(buildFolder, 'bridge', 'bootstrap.js'),
    folder: getShellFolder(),
    browser: process.env.LUMET_BROWSER,
  })
  if (!(await startDesktopApp(shell, buildFolder))) {
    console.error(`${BRAND.appName} runs already; its window comes to the front.`)
    process.exit(0)
  }
  const { getLogFilePath } = await import('./logs/main-log')
  console.log(`${BRAND.appName} is running. Its log: ${getLogFilePath()}`)
} catch (error) {
  const { mainLog, mainLogger } = await import('./logs/main-log')
  // What the user can mend needs no trace on the terminal.
  if (error instanceof ShellError) mainLogger.transports.console.level = false
  mainLog.error('Failed to initialize app:', error)
  const reason = error instanceof ShellError ? error.message : `The app could not start: ${String(error)}`
  console.error(reason)
  // Whoever clicked a link or an icon sees no terminal.
  const notice = { title: app.name, body: reason, onClick: () => {} }
  await waitAtMost(notifyOnDesktop(app, notice), NOTICE_MS)
  process.exit(1)
}
