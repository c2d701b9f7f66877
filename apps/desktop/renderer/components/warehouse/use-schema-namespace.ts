import { useEffect, useState } from 'react'
import { loadSchemaNamespace, type SchemaNamespace } from '@/lib/schema-namespace'

/** The tables to complete, asked for each time the console opens. */
export function useSchemaNamespace(workspaceId: string, isOpen: boolean): SchemaNamespace | undefined {
  const [loaded, setLoaded] = useState<{ workspaceId: string; schema?: SchemaNamespace }>()
  useEffect(() => {
    if (!isOpen) return
    let isCurrent = true
    void loadSchemaNamespace(workspaceId).then((schema) => {
      if (isCurrent)
        setLoaded((known) => ({
          workspaceId,
          schema: schema ?? (known?.workspaceId === workspaceId ? known.schema : undefined),
        }))
    })
    return () => {
      isCurrent = false
    }
  }, [workspaceId, isOpen])
  return loaded?.workspaceId === workspaceId ? loaded.schema : undefined
}
