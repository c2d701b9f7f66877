/*
 * Answers whether less motion is wanted, once for plain code or kept current for components;
 * without matchMedia the answer is false and nothing is subscribed.
 */
import { useSyncExternalStore } from 'react'

const QUERY = '(prefers-reduced-motion: reduce)'

function subscribe(onChange: () => void) {
  const query = globalThis.matchMedia?.(QUERY)
  query?.addEventListener('change', onChange)
  return () => query?.removeEventListener('change', onChange)
}

export const prefersReducedMotion = () => !!globalThis.matchMedia?.(QUERY).matches

/** Whether the system asks for less motion. */
export function useReducedMotion(): boolean {
  return useSyncExternalStore(subscribe, prefersReducedMotion)
}
