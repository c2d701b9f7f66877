import type { OntologyGraph } from '@lumet/shared/protocol/contracts/ontology'
import { useEffect, useState } from 'react'
import type { LayoutRequest, Position } from './layout-positions'

export interface Layout {
  positions: ReadonlyMap<string, Position>
  /** What stands in the middle of it. */
  reCenterId?: string
}

/** The last finished layout; a newer wish puts an end to the work for an earlier one. */
export function useLayout(
  graph: OntologyGraph,
  isOverview: boolean,
  reCenterId?: string,
): Layout | undefined {
  const [layout, setLayout] = useState<Layout>()
  useEffect(() => {
    let worker: Worker | undefined
    // A wish that is withdrawn at once starts nothing.
    const start = setTimeout(() => {
      worker = new Worker(new URL('./layout-worker.ts', import.meta.url), { type: 'module' })
      worker.onmessage = ({ data }: MessageEvent<Map<string, Position>>) => {
        setLayout({ positions: data, reCenterId })
        worker?.terminate()
      }
      const { nodes, edges } = graph
      const nodeIds = nodes.map(({ id }) => id)
      worker.postMessage({ nodeIds, edges, isOverview, reCenterId } satisfies LayoutRequest)
    })
    return () => {
      clearTimeout(start)
      worker?.terminate()
    }
  }, [graph, isOverview, reCenterId])
  return layout
}
