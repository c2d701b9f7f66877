import { createContext, use, type ReactNode } from 'react'

const StoplightContext = createContext(false)

/** Tells the headers below whether they lie under the window's own buttons and must leave them room. */
export function StoplightProvider({ value, children }: { value: boolean; children: ReactNode }) {
  return <StoplightContext value={value}>{children}</StoplightContext>
}

export function useCompensateForStoplight(): boolean {
  return use(StoplightContext)
}
