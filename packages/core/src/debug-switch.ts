let enabled = typeof process !== 'undefined' && process.env.LUMET_DEBUG === '1'

/** For the rest of the process's life: there is no way back. */
export function enableDebug(): void {
  enabled = true
}

/** Never in a run that promises its reader nothing but JSON. */
export function isDebugEnabled(): boolean {
  return enabled && !(typeof process !== 'undefined' && process.env.LUMET_CLI_JSON_ONLY === '1')
}

/** Whoever starts the app from a terminal wants to know little: `npm start -- --debug` shows all. */
export function isTerminalQuiet(): boolean {
  return process.env.LUMET_QUIET === '1'
}
