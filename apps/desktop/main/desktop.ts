// The app with its windows: `npm start` runs it.
import { join } from 'node:path'
import { APP_VERSION, BRAND } from '@lumet/shared/config/branding'
import { setupI18n } from '@lumet/shared/i18n/setup'
import { createShell } from '../shell/create-shell'
import { ShellError } from '../shell/shell-types'
import { startDesktopApp } from './desktop-app'
import { reportError } from './error-reports'
import { loadShellEnv } from './login-shell-environment'
import { mainLog } from './main-log'
import { publishEnvironment } from './published-environment'
import { getShellFolder, prepareUserDataDir } from './user-data-folder'

/** The folder of all that the build makes, and the one that it is made of. */
const buildFolder = join(import.meta.dirname, '..')
const appPath = join(buildFolder, '..')

// One failure must not end the work of all sessions.
process.on('uncaughtException', (error) => {
  mainLog.error('Uncaught exception:', error)
  reportError(error)
})
process.on('unhandledRejection', (reason) => {
  mainLog.error('Unhandled rejection:', reason)
  reportError(reason)
})
// Whoever read the output may have gone.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})

try {
  loadShellEnv()
  prepareUserDataDir()
  setupI18n()
  const { macIcon, winIcon, linuxIcon } = BRAND.assets
  const icon = { darwin: macIcon, win32: winIcon }[process.platform as string] ?? linuxIcon
  const shell = createShell({
    name: process.env.LUMET_APP_NAME || BRAND.appName,
    id: BRAND.appId,
    version: APP_VERSION,
    appPath,
    resourcesPath: join(buildFolder, 'resources'),
    iconFile: join(buildFolder, icon),
    pagesFolder: join(buildFolder, 'pages'),
    pageScript: join(buildFolder, 'bridge', 'bootstrap.js'),
    folder: getShellFolder(),
    browser: process.env.LUMET_BROWSER,
  })
  publishEnvironment(shell, buildFolder)
  if (!(await startDesktopApp(shell, buildFolder))) {
    console.error(`${BRAND.appName} runs already; its window comes to the front.`)
    process.exit(0)
  }
} catch (error) {
  mainLog.error('Failed to initialize app:', error)
  console.error(error instanceof ShellError ? error.message : `The app could not start: ${String(error)}`)
  process.exit(1)
}
