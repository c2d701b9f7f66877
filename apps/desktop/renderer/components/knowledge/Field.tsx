/*
 * Wraps the control in the label itself, which ties the two without an id.
 */
import type { ReactNode } from 'react'

/** A control under its label. */
export function Field({ label, children }: { label: string; children: ReactNode }) {
  return (
    <label className="flex flex-col gap-1.5">
      <span className="text-sm font-medium">{label}</span>
      {children}
    </label>
  )
}
