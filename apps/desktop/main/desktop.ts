// The app with its windows: `npm start` runs it.
import { join } from 'node:path'
import { APP_VERSION, BRAND } from '@lumet/shared/config/branding'
import { createShell } from '../shell/create-shell'
import { ShellError } from '../shell/shell-types'
import { startDesktopApp } from './desktop-app'
import { getShellFolder, prepareUserDataDir } from './user-data-folder'

/** The folder of all that the build makes, and the one that it is made of. */
const buildFolder = join(import.meta.dirname, '..')
const appPath = join(buildFolder, '..')

// Whoever read the output may have gone.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})

try {
  if (process.platform === 'darwin') (await import('./login-shell-environment')).loadShellEnv()
  prepareUserDataDir()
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
  console.error(error instanceof ShellError ? error.message : `The app could not start: ${String(error)}`)
  process.exit(1)
}
