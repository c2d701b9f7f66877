/*
 * Puts the shared browser toolbar above a pane that holds either the outline of a page or the
 * empty state, and lays the signs of a working agent over it. The address lives in state here and
 * is changed by the toolbar, while the rest follows the props directly. The agent's state picks an
 * entry from a table, and that entry decides on the label and the pointer.
 */
import { BrowserControls } from '@lumet/ui/browser/BrowserControls'
import { useState } from 'react'
import { AgentAtWork } from '@/components/browser/AgentAtWork'
import { EmptyState, SkeletonPage, type EmptyStateProps } from './MockPage'

export interface BrowserFrameProps extends EmptyStateProps {
  initialUrl: string
  loading: boolean
  dadudState: 'idle' | 'active' | 'failed'
  themeColor: string
  surfaceMode: 'content' | 'empty-state'
}

/**
 * Idle has no entry and so shows nothing. A failed action has a label but no pointer.
 */
const LIVE_EFFECTS = {
  active: { label: 'Orvan Code is working…', pointer: { left: 382, top: 246 } },
  failed: { label: 'Action failed — verify refs and retry', pointer: undefined },
}

/** A browser without web pages, to see its toolbar and what shows an agent at work. */
export function BrowserFrame(props: BrowserFrameProps) {
  const { initialUrl, loading, dadudState, themeColor, surfaceMode, ...emptyState } = props
  // The prop counts at mount only: a later change of initialUrl does not reach the toolbar until
  // the frame is mounted anew.
  const [url, setUrl] = useState(initialUrl)
  const effect = dadudState === 'idle' ? undefined : LIVE_EFFECTS[dadudState]
  return (
    <div className="flex h-[700px] w-full flex-col overflow-hidden rounded-lg border shadow-minimal">
      <BrowserControls
        url={url}
        loading={loading}
        themeColor={themeColor === 'none' ? null : themeColor}
        urlBarClassName="max-w-[600px]"
        className="border-b-0"
        onNavigate={setUrl}
        onUrlChange={setUrl}
      />
      <div className="relative flex min-h-0 flex-1 overflow-auto bg-background p-6">
        {surfaceMode === 'content' ? <SkeletonPage /> : <EmptyState {...emptyState} />}
        {effect && <AgentAtWork label={effect.label} />}
        {effect?.pointer && <MockPointer {...effect.pointer} />}
      </div>
    </div>
  )
}

const ARROW = '0 0, 0 22, 6.1 16.1, 9.2 22, 11.9 20.7, 8.6 14.7, 18 14.7'

/** Where the agent clicks. */
function MockPointer({ left, top }: { left: number; top: number }) {
  // Both values are moved by 2 px, so the point 382, 246 is drawn at 380, 244. The arrow's tip is
  // the svg's own top left corner, the first point in ARROW.
  return (
    <svg
      width="18"
      height="22"
      className="pointer-events-none absolute animate-fade-in overflow-visible drop-shadow-lg"
      style={{ left: left - 2, top: top - 2 }}
    >
      <polygon points={ARROW} fill="black" stroke="rgb(255 255 255 / 0.75)" strokeLinejoin="round" />
    </svg>
  )
}
