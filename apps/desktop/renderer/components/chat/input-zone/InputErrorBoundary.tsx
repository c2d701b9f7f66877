/*
 * Catches errors thrown while its children render and shows a card in their place. The error sets
 * a flag in the state, and `render` chooses between children and card by it. The flag is lowered
 * by the retry button, by clearing the draft, or by a new `resetKey`.
 */
import { Button } from '@lumet/ui/controls/Button'
import { CircleAlert, RotateCw, Trash2 } from 'lucide-react'
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'

interface InputErrorBoundaryProps {
  /** Another text tries again by itself. */
  resetKey: string
  /**
   * Without it, the button for clearing only tries again.
   */
  onClearDraft?: () => void
  children: ReactNode
}

interface InputErrorBoundaryState {
  hasError: boolean
  resetKey: string
}

/** A composer that cannot be drawn leaves the conversation above it as it is. */
export class InputErrorBoundary extends Component<InputErrorBoundaryProps, InputErrorBoundaryState> {
  /**
   * Starting with the current key keeps the first render from counting as a change.
   */
  override state = { hasError: false, resetKey: this.props.resetKey }

  /**
   * React merges this into the state, so the stored key survives the error.
   */
  static getDerivedStateFromError() {
    return { hasError: true }
  }

  /**
   * Runs before every render, so the new key must be stored along with the lowered flag: otherwise
   * the keys would go on differing, and each later error would be wiped before the card could
   * show.
   */
  static getDerivedStateFromProps({ resetKey }: InputErrorBoundaryProps, state: InputErrorBoundaryState) {
    return resetKey === state.resetKey ? null : { hasError: false, resetKey }
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo) {
    console.error('[InputErrorBoundary] Composer crashed:', error, componentStack)
  }

  override render() {
    if (!this.state.hasError) return this.props.children
    // If the children throw again, the flag is raised anew and the card returns.
    const retry = () => this.setState({ hasError: false })
    const clearDraft = () => {
      this.props.onClearDraft?.()
      retry()
    }
    return <InputErrorFallback onRetry={retry} onClearDraft={clearDraft} />
  }
}

function InputErrorFallback({ onRetry, onClearDraft }: { onRetry: () => void; onClearDraft: () => void }) {
  const { t } = useTranslation()
  return (
    <div role="alert" className="flex gap-3 rounded-[16px] bg-input p-4 text-sm shadow-middle">
      <CircleAlert className="mt-0.5 size-4 shrink-0 text-destructive-text" />
      <div>
        <p className="font-medium">{t('chat.inputFailedTitle')}</p>
        <p className="mt-1 text-muted-foreground">{t('chat.inputFailedDescription')}</p>
        <div className="mt-3 flex flex-wrap gap-2">
          <Button type="button" size="sm" onClick={onRetry}>
            <RotateCw />
            {t('common.retry')}
          </Button>
          <Button type="button" size="sm" variant="outline" onClick={onClearDraft}>
            <Trash2 />
            {t('chat.clearDraft')}
          </Button>
          <Button type="button" size="sm" variant="ghost" onClick={() => window.location.reload()}>
            {t('common.reload')}
          </Button>
        </div>
      </div>
    </div>
  )
}
