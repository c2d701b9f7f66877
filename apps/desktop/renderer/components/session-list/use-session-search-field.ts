import { useAtom, useSetAtom, useStore } from 'jotai'
import { useRef } from 'react'
import { useAction } from '@/actions/use-action'
import { sessionFilterAtom, sessionSearchAtom } from '@/navigation/session-list'
import { isCompactListShownAtom } from '@/components/ui/compact-list'
import { useAppShellContext } from '@/contexts/app-shell-context'

/** The search key opens the list's search field, or leads back to it. */
export function useSessionSearchField() {
  const [search, setSearch] = useAtom(sessionSearchAtom)
  const { isCompactMode } = useAppShellContext()
  const showList = useSetAtom(isCompactListShownAtom)
  const store = useStore()
  const inputRef = useRef<HTMLInputElement>(null)
  useAction(
    'app.search',
    () => {
      setSearch({ ...search, isActive: true })
      if (isCompactMode) showList()
      // The field is there with the next frame.
      requestAnimationFrame(() => {
        inputRef.current?.focus()
        inputRef.current?.select()
      })
    },
    { enabled: () => store.get(sessionFilterAtom) !== null },
  )
  return {
    search,
    inputRef,
    setQuery: (query: string) => setSearch({ isActive: true, query }),
    close: () => setSearch(null),
  }
}
