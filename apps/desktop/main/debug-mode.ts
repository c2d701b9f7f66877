/** Development runs are in debug mode; a packaged app is when it is started with `--debug`. */
export function resolveDebugMode(): boolean {
  if (process.argv.includes('--debug')) return true
  if (process.env.LUMET_IS_PACKAGED === 'true') return false
  if (process.env.LUMET_IS_PACKAGED === 'false') return true
  // The desktop shell marks a run of sources that are not packaged as an app.
  if (process.versions.electron) return (process as { defaultApp?: boolean }).defaultApp === true
  return true
}

export const isDebugMode = resolveDebugMode()
