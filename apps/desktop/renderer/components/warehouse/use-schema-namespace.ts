/*
 * Loads the names for completion while the console is open, and hands them out only for the target
 * and refresh count they belong to.
 */
import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { dataSourceRefreshAtom } from '@/atoms/data-sources'
import { loadSchemaNamespace, type SchemaNamespace } from '@/lib/warehouse/schema-namespace'
import type { SqlTarget } from '@/lib/warehouse/sql-target'

/** The tables to complete, asked for each time the console opens, and when data sources were changed. */
export function useSchemaNamespace(
  { workspaceId, dataSourceId, database }: SqlTarget,
  isOpen: boolean,
): SchemaNamespace | undefined {
  const changes = useAtomValue(dataSourceRefreshAtom)
  // When the target changes, the old names no longer match this key and disappear in the same
  // render, before the new answer comes.
  const key = `${changes} ${workspaceId} ${dataSourceId} ${database}`
  const [loaded, setLoaded] = useState<{ key: string; schema?: SchemaNamespace }>()
  useEffect(() => {
    if (!isOpen) return
    let isCurrent = true
    // If a repeated load gives nothing, the names known under the same key stay.
    void loadSchemaNamespace({ workspaceId, dataSourceId, database }).then((schema) => {
      if (isCurrent)
        setLoaded((known) => ({ key, schema: schema ?? (known?.key === key ? known.schema : undefined) }))
    })
    return () => {
      isCurrent = false
    }
  }, [workspaceId, dataSourceId, database, key, isOpen])
  return loaded?.key === key ? loaded.schema : undefined
}
