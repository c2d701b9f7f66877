import { getNetworkProxySettings } from '@lumet/shared/config/app-settings'
import type { Shell } from '../shell/shell-types'
import { LaterStarts } from './later-starts'
import { findChosenServer } from './remote-servers/chosen-server'

/**
 * Starts the app, once per user: a second start hands its arguments to the first one and gives false. Fails when there
 * can be no window or no server.
 */
export async function startDesktopApp(shell: Shell, assetsRoot: string): Promise<boolean> {
  // The log looks at it as soon as it is loaded.
  process.env.LUMET_IS_PACKAGED = String(shell.isPackaged)
  const chosenServer = findChosenServer()
  const laterStarts = new LaterStarts()
  if (!(await shell.lock(laterStarts.add))) return false
  await shell.setProxy(getNetworkProxySettings() ?? { enabled: false })
  const shellStarted = shell.start()
  shellStarted.catch(() => {
    // Whoever waits for it hears of it.
  })
  // Only now, since loading all the code takes as long as the browser takes to start.
  const { runApp } = await import('./run-app')
  await runApp({ shell, assetsRoot, shellStarted, laterStarts, chosenServer })
  return true
}
