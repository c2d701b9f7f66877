type Level = 'debug' | 'info' | 'warn' | 'error'

/** Lines of a page: in its console, and in the main process's log file. */
function createPageLog(scope: string): Record<Level, (...values: unknown[]) => void> {
  const at =
    (level: Level) =>
    (...values: unknown[]) => {
      console[level](`[${scope}]`, ...values)
      void window.desktopApi?.debugLog?.(`[${scope}]`, ...values)?.catch(() => {})
    }
  return { debug: at('debug'), info: at('info'), warn: at('warn'), error: at('error') }
}

export const rendererLog = createPageLog('renderer')
export const searchLog = createPageLog('search')
export const perfLog = createPageLog('perf')
