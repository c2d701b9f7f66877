/*
 * Reads one knowledge base together with its documents and reports whether what it holds is
 * current. Each load has a key, and the result is stored with the key it was read for. Comparing
 * that with the present key tells whether a read is still due.
 */
import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { toast } from 'sonner'
import { kbReloadTickAtom } from '@/atoms/knowledge-base'
import { kb, type KbBase, type KbDocument } from '@/lib/warehouse/kb-tools'

interface Shown {
  baseId: string
  load: string
  base?: KbBase
  documents: KbDocument[]
  error?: string
}

/**
 * Both requests run at once. If only the documents fail, the base is still returned, so its name
 * can be shown beside the error.
 */
async function readBase(baseId: string): Promise<Omit<Shown, 'load'>> {
  const [bases, documents] = await Promise.all([
    kb<KbBase[] | undefined>('kb_list_bases'),
    kb<KbDocument[] | undefined>('kb_list_documents', { base_id: baseId }),
  ])
  if (bases.error !== undefined) return { baseId, documents: [], error: bases.error }
  const base = bases.data?.find(({ id }) => id === baseId)
  if (documents.error !== undefined) return { baseId, base, documents: [], error: documents.error }
  return { baseId, base, documents: documents.data ?? [] }
}

/** A knowledge base with its documents. Nothing of another base is ever given for it. */
export function useKbDocuments(baseId: string) {
  const tick = useAtomValue(kbReloadTickAtom)
  const [refreshes, setRefreshes] = useState(0)
  const [shown, setShown] = useState<Shown>()
  // For base "a", tick 2 and one refresh this is ["a",2,1]. A change in one of the three makes a
  // new key and so a new read.
  const load = JSON.stringify([baseId, tick, refreshes])
  useEffect(() => {
    // An empty id reads nothing, and isLoading stays false for it.
    if (!baseId) return
    let isWanted = true
    void readBase(baseId).then((read) => {
      if (!isWanted) return
      if (read.error) toast.error(read.error)
      setShown({ ...read, load })
    })
    return () => {
      isWanted = false
    }
  }, [baseId, load])

  // While it is read again, its name stays.
  const known = shown?.baseId === baseId ? shown : undefined
  return {
    /** New with each load. */
    load,
    base: known?.base,
    documents: known?.documents ?? [],
    error: known?.error,
    isLoading: baseId !== '' && shown?.load !== load,
    refresh: () => setRefreshes((count) => count + 1),
  }
}
