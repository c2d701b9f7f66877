/*
 * Puts its children into a full-width box with padding all round.
 */
import type { ReactNode } from 'react'

export const PaddedWrapper = ({ children }: { children: ReactNode }) => (
  <div className="w-full p-6">{children}</div>
)
