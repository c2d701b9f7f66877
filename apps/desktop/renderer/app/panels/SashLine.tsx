import type { CSSProperties } from 'react'
import { PANEL_SASH_LINE_WIDTH, PANEL_STACK_VERTICAL_OVERFLOW } from '@/components/ui/panel-layout'

/** What is seen of a sash while the pointer is on it. */
export function SashLine({ style }: { style: CSSProperties }) {
  return (
    <div
      className="rounded-full"
      style={{ width: PANEL_SASH_LINE_WIDTH, marginBlock: PANEL_STACK_VERTICAL_OVERFLOW, ...style }}
    />
  )
}
