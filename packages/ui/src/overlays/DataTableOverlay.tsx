/*
 * Places whatever it is given, centred and limited in width, in a preview frame; the title,
 * subtitle and other props go on to the frame.
 */
import type { ReactNode } from 'react'
import { PreviewFrame, type PreviewProps } from './PreviewFrame'

export interface DataTableOverlayProps extends PreviewProps {
  title: string
  subtitle?: string
  children: ReactNode
}

export function DataTableOverlay({ children, ...frame }: DataTableOverlayProps) {
  return (
    <PreviewFrame {...frame}>
      <div className="mx-auto w-full max-w-6xl p-4">{children}</div>
    </PreviewFrame>
  )
}
