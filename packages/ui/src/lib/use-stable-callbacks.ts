import { useInsertionEffect, useMemo, useRef } from 'react'

type Callbacks = Record<string, ((...args: never[]) => unknown) | undefined>

/**
 * Functions that stay the same from one drawing to the next and call the newest ones, so that a
 * parent's new functions alone draw nothing again. A name without a function stays without one.
 */
export function useStableCallbacks<T extends Callbacks>(callbacks: T): T {
  const latest = useRef(callbacks)
  useInsertionEffect(() => {
    latest.current = callbacks
  })
  const names = Object.keys(callbacks)
    .filter((name) => callbacks[name])
    .join()
  return useMemo(() => {
    const stable = names
      .split(',')
      .filter(Boolean)
      .map((name) => [name, (...args: never[]) => (latest.current as Callbacks)[name]?.(...args)])
    return Object.fromEntries(stable) as T
  }, [names])
}
