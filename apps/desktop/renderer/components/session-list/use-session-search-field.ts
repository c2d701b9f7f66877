import { useAtom, useSetAtom, useStore } from 'jotai'
import { useRef } from 'react'
import { flushSync } from 'react-dom'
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
      // Drawn at once, so that the field gets the very next key.
      flushSync(() => {
        setSearch({ ...search, isActive: true })
        if (isCompactMode) showList()
      })
      inputRef.current?.focus()
      inputRef.current?.select()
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
