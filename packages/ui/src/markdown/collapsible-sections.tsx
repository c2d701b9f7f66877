import { createContext, use, useCallback, useMemo, useState, type ReactNode } from 'react'

interface ClosedSections {
  closed: ReadonlySet<string>
  toggle: (id: string) => void
}

const ClosedSectionsContext = createContext<ClosedSections | null>(null)

/** Remembers which headings are closed in the texts below. */
export function CollapsibleMarkdownProvider({ children }: { children: ReactNode }) {
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set())
  const toggle = useCallback((id: string) => {
    setClosed((before) => {
      const next = new Set(before)
      if (!next.delete(id)) next.add(id)
      return next
    })
  }, [])
  const sections = useMemo(() => ({ closed, toggle }), [closed, toggle])
  return <ClosedSectionsContext value={sections}>{children}</ClosedSectionsContext>
}

export function useClosedSections(): ClosedSections | null {
  return use(ClosedSectionsContext)
}

export interface Section {
  /** The heading that the block is. */
  id?: string
  isClosed?: boolean
  /** It stands below a closed heading. */
  isHidden: boolean
}

/** What the closed headings leave of a text; a heading holds all up to the next one of its level. */
export function arrangeSections(blocks: readonly string[], closed: ReadonlySet<string>): Section[] {
  const seen = new Map<string, number>()
  let hiddenBelow = Infinity
  return blocks.map((block) => {
    const [, marks, title] = /^ {0,3}(#{1,6})\s+(.*)$/.exec(block) ?? []
    if (!marks || title === undefined) return { isHidden: hiddenBelow < Infinity }
    const count = (seen.get(title) ?? 0) + 1
    seen.set(title, count)
    const id = `${title} ${count}`
    if (marks.length > hiddenBelow) return { id, isHidden: true }
    const isClosed = closed.has(id)
    hiddenBelow = isClosed ? marks.length : Infinity
    return { id, isClosed, isHidden: false }
  })
}
