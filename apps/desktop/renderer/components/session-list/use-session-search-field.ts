import { useAtom } from 'jotai'
import { useRef } from 'react'
import { useAction } from '@/actions/use-action'
import { sessionSearchAtom } from '@/atoms/session-list'

/** The search key opens the list's search field, or leads back to it. */
export function useSessionSearchField() {
  const [search, setSearch] = useAtom(sessionSearchAtom)
  const inputRef = useRef<HTMLInputElement>(null)
  useAction('app.search', () => {
    setSearch({ ...search, isActive: true })
    inputRef.current?.focus()
    inputRef.current?.select()
  })
  return {
    search,
    inputRef,
    setQuery: (query: string) => setSearch({ isActive: true, query }),
    close: () => setSearch(null),
  }
}
