import { errorText } from '@lumet/core/error-text'
import type { OntologyGraph } from '@lumet/shared/protocol/contracts/ontology'
import { useEffect, useMemo, useState } from 'react'

interface GraphAnswer {
  graph?: OntologyGraph
  error?: string
}

/** The graph of a domain, or all domains. What has been shown once is there at once, until the refresh counter moves. */
export function useOntologyGraph(refresh: number, domain = '', database = ''): GraphAnswer {
  // eslint-disable-next-line react-hooks/exhaustive-deps -- each refresh begins with nothing
  const known = useMemo(() => new Map<string, OntologyGraph>(), [refresh])
  const key = JSON.stringify([database, domain])
  const [answer, setAnswer] = useState<GraphAnswer & { key: string }>()
  useEffect(() => {
    if (known.has(key)) return
    let isWanted = true
    window.desktopApi.getOntologyGraph(domain || undefined, database || undefined).then(
      (graph) => {
        if (!isWanted) return
        known.set(key, graph)
        setAnswer({ key, graph })
      },
      (error: unknown) => isWanted && setAnswer({ key, error: errorText(error) }),
    )
    return () => {
      isWanted = false
      setAnswer(undefined)
    }
  }, [known, key, domain, database])
  const graph = known.get(key)
  return graph ? { graph } : answer?.key === key ? { error: answer.error } : {}
}
