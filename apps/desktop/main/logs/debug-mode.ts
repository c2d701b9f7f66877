/** Development runs are in debug mode; a packaged app is when it is started with `--debug`. */
export function resolveDebugMode(): boolean {
  if (process.argv.includes('--debug')) return true
  return process.env.LUMET_IS_PACKAGED !== 'true'
}

export const isDebugMode = resolveDebugMode()
