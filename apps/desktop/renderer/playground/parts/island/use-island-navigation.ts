import { useMemo, useState } from 'react'

export interface IslandNavigation<Id extends string> {
  current: Id
  /** The way back, oldest first, with the current view at its end. */
  stack: readonly Id[]
  push: (id: Id) => void
  /** The last view that is left stays. */
  pop: () => void
  replace: (id: Id) => void
  reset: (id: Id) => void
}

export function useIslandNavigation<Id extends string>(initialView: Id): IslandNavigation<Id> {
  const [stack, setStack] = useState<readonly Id[]>([initialView])
  const moves = useMemo(
    () => ({
      push: (id: Id) => setStack((old) => (old.at(-1) === id ? old : [...old, id])),
      pop: () => setStack((old) => (old.length > 1 ? old.slice(0, -1) : old)),
      replace: (id: Id) => setStack((old) => [...old.slice(0, -1), id]),
      reset: (id: Id) => setStack([id]),
    }),
    [],
  )
  return { ...moves, stack, current: stack.at(-1)! }
}
