/*
 * Catches errors that React meets while drawing the tree below it and shows a plain page instead.
 * React first asks `getDerivedStateFromError` for the new state, then calls `componentDidCatch`,
 * which logs the error.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { rendererLog } from '@/lib/logging/renderer-log'

/** A failure while drawing would leave an empty window. */
export class CrashBoundary extends Component<{ children: ReactNode }, { hasCrashed: boolean }> {
  /**
   * Nothing sets this back to false, so the fallback stays until its button reloads the page.
   */
  override state = { hasCrashed: false }

  static getDerivedStateFromError() {
    return { hasCrashed: true }
  }

  /**
   * `stack` can be missing, then the message is logged.
   */
  override componentDidCatch(error: Error, { componentStack }: ErrorInfo) {
    rendererLog.error('The page crashed:', error.stack ?? error.message, componentStack)
  }

  override render() {
    return this.state.hasCrashed ? <CrashFallback /> : this.props.children
  }
}

/** Its texts are fixed: the translations may be what failed. */
export function CrashFallback() {
  return (
    <div role="alert" className="flex h-dvh flex-col items-center justify-center gap-3 p-6 text-center">
      <p className="text-base font-medium">Something went wrong</p>
      <p className="text-sm text-muted-foreground">Please restart the app. The error has been reported.</p>
      <Button onClick={() => window.location.reload()}>Reload</Button>
    </div>
  )
}
