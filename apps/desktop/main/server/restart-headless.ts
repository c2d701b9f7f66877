import { endWithApp } from '@lumet/shared/utils/end-with-app'
import { spawn } from 'node:child_process'

/** With it, a server that was started anew asks the first process for the next one. */
const AGAIN = 75

/** Not for what the server starts itself. */
const isStartedAgain = Boolean(process.env.LUMET_IS_STARTED_AGAIN)
delete process.env.LUMET_IS_STARTED_AGAIN

/**
 * Starts the server anew, as it was started. The first process stays for whoever watches it: it passes signals on, and
 * ends with the last server.
 */
export function startAgain(token: string | undefined): void {
  if (isStartedAgain) process.exit(AGAIN)
  const env = { ...process.env, LUMET_IS_STARTED_AGAIN: '1', ...(token && { LUMET_SERVER_TOKEN: token }) }
  let server: ReturnType<typeof spawn>
  const start = () => {
    server = spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], {
      stdio: 'inherit',
      env,
    })
    endWithApp(server)
    server.on('error', (error) => {
      console.error('The server could not start again:', error.message)
      process.exit(1)
    })
    server.on('exit', (code) => (code === AGAIN ? start() : process.exit(code ?? 1)))
  }
  start()
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => server.kill(signal))
}
