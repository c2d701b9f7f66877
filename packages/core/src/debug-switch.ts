let enabled = typeof process !== 'undefined' && process.env.LUMET_DEBUG === '1'

/** For the rest of the process's life: there is no way back. */
export function enableDebug(): void {
  enabled = true
}

/** Never in a run that promises its reader nothing but JSON. */
export function isDebugEnabled(): boolean {
  return enabled && !(typeof process !== 'undefined' && process.env.LUMET_CLI_JSON_ONLY === '1')
}
