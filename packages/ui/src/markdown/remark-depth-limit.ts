import type { Nodes, Root } from 'mdast'

/** Quotes or lists in one another that nobody could read; thousands of them would end the page. */
const MAX_DEPTH = 100

/** Refuses what lies too deep, so that it is shown as it was written. */
export function remarkDepthLimit() {
  return (root: Root) => {
    let level: Nodes[] = [root]
    for (let depth = 0; level.length > 0; depth++) {
      if (depth > MAX_DEPTH) throw new Error(`More than ${MAX_DEPTH} levels`)
      level = level.flatMap((node) => ('children' in node ? node.children : []))
    }
  }
}
