/*
 * Lays out one column of a given pixel width: a header with the title and optional actions on top,
 * and below it whatever children the caller passes in.
 */
import type { ReactNode } from 'react'
import { Panel } from './Panel'
import { PanelHeader } from './PanelHeader'

export interface NavigatorPanelProps {
  title: string
  /** In pixels. */
  width: number
  headerActions?: ReactNode
  className?: string
  children?: ReactNode
}

/** The frame of a list beside the content. */
export function NavigatorPanel({ title, width, headerActions, className, children }: NavigatorPanelProps) {
  return (
    <Panel variant="shrink" width={width} className={className}>
      <PanelHeader title={title} actions={headerActions} />
      {children}
    </Panel>
  )
}
