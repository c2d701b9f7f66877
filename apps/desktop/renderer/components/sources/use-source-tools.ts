/*
 * Asks the main process for the tools of an MCP source and maps them to table rows. Failures,
 * whether reported in the result or thrown, become an `error` text in the same state. Each answer
 * carries the source it was asked for, and loading is derived from that.
 */
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ToolRow, ToolsDataTableProps } from '@/components/info/ToolsDataTable'

/** The tools of an MCP source, asked for anew each time that the source changes. */
export function useSourceTools(
  workspaceId: string,
  source: LoadedSource | undefined,
): Pick<ToolsDataTableProps, 'data' | 'loading' | 'error'> {
  const { t } = useTranslation()
  const [answer, setAnswer] = useState<{ source: LoadedSource; tools?: ToolRow[]; error?: string }>()
  useEffect(() => {
    if (source?.config.type !== 'mcp') return
    let isLatest = true
    // An empty message falls back to the translated one too, hence `||`.
    const say = (error?: string) => ({ source, error: error || t('sourceInfo.failedToLoadTools') })
    void window.desktopApi
      .getMcpTools(workspaceId, source.config.slug)
      .then(
        (result) => {
          if (!result.success) return say(result.error)
          const tools = result.tools.map(({ name, description = '', allowed }): ToolRow => ({
            name,
            description,
            permission: allowed ? 'allowed' : 'requires-permission',
          }))
          // An answer without `error` also clears the error of the one before.
          return { source, tools }
        },
        (error: unknown) => say(error instanceof Error ? error.message : undefined),
      )
      .then((next) => isLatest && setAnswer(next))
    return () => {
      isLatest = false
    }
  }, [workspaceId, source, t])
  // Sources are compared by identity, so a new object for the same slug counts as loading until
  // its answer arrives. The previous rows stay in `data` meanwhile.
  return { data: answer?.tools ?? [], loading: answer?.source !== source, error: answer?.error }
}
