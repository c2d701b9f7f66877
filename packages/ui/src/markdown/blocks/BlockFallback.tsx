/*
 * Keeps a failing block from taking the rest of the page with it. The boundary catches what its
 * children throw while rendering and puts the fallback in their place, with the error's message
 * above the source.
 */
import { TriangleAlert } from 'lucide-react'
import { Component, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { CodeBlock } from '../CodeBlock'

export interface BlockFallbackProps {
  code: string
  language: string
  reason?: string
}

/** A block that can't be drawn shows what was written, and says why. */
export function BlockFallback({ code, language, reason }: BlockFallbackProps) {
  const { t } = useTranslation()
  return (
    <div>
      <p className="mb-1.5 flex items-start gap-1.5 text-xs text-info-text">
        <TriangleAlert className="mt-px size-3.5 shrink-0" />
        <span className="min-w-0 wrap-anywhere">
          {t('markdown.cannotDraw')}
          {reason && `: ${reason}`}
        </span>
      </p>
      <CodeBlock code={code} language={language} />
    </div>
  )
}

interface BoundaryState {
  error?: Error
  /**
   * The text that the error belongs to.
   */
  code?: string
}

/** Draws the fallback when the block fails; another text gets another try. */
export class BlockErrorBoundary extends Component<
  { code: string; language: string; children: ReactNode },
  BoundaryState
> {
  override state: BoundaryState = {}

  static getDerivedStateFromError(error: Error): BoundaryState {
    return { error }
  }

  static getDerivedStateFromProps({ code }: { code: string }, state: BoundaryState): BoundaryState {
    // React also runs this in the render that follows an error. The text is the same then, so the
    // error stays; clearing it without the comparison would draw the failing child again.
    return state.code === code ? state : { code, error: undefined }
  }

  override render() {
    const { code, language, children } = this.props
    const { error } = this.state
    return error ? <BlockFallback code={code} language={language} reason={error.message} /> : children
  }
}
