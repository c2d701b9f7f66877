import { useState } from 'react'

/** Whether something is open, with a number that tells one opening from the next: each begins anew. */
export function useOpening() {
  const [{ isOpen, opening }, setState] = useState({ isOpen: false, opening: 0 })
  const setOpen = (isOpen: boolean) =>
    setState((last) => ({ isOpen, opening: last.opening + (isOpen && !last.isOpen ? 1 : 0) }))
  return { isOpen, opening, setOpen }
}
