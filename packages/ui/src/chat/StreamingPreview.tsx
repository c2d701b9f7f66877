import { ChevronsDownUp, ChevronsUpDown } from 'lucide-react'
import { memo, useLayoutEffect, useRef, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../controls/IconButton'
import { cn } from '../lib/cn'

const HEIGHT = 420

/** Holds for the answers to come too. */
let showsWhole = false

/** While an answer is written its last lines stay in sight, below a fading edge. */
export function StreamingPreview({ isStreaming, children }: { isStreaming: boolean; children: ReactNode }) {
  const content = useRef<HTMLDivElement>(null)
  const [isWhole, setIsWhole] = useState(showsWhole)
  const [isTall, setIsTall] = useState(false)
  useLayoutEffect(() => {
    const element = content.current
    if (!isStreaming || !element) return
    const observer = new ResizeObserver(() => setIsTall(element.offsetHeight > HEIGHT))
    observer.observe(element)
    return () => observer.disconnect()
  }, [isStreaming])
  const isCut = isStreaming && isTall && !isWhole
  return (
    <div className="relative">
      <div
        // A `flex` only while it is cut would have a long answer laid out anew at its end. Its lines move up in it, and the
        // browser would scroll the chat after one of them.
        className={cn('flex flex-col justify-end', isCut && 'overflow-hidden [overflow-anchor:none]')}
        style={isCut ? { height: HEIGHT } : undefined}
      >
        <div ref={content} className="shrink-0">
          {children}
        </div>
      </div>
      {/* A mask would be painted anew with each word. */}
      {isCut && (
        <div className="pointer-events-none absolute inset-x-0 top-0 h-18 bg-linear-to-b from-background-elevated to-transparent" />
      )}
      {isStreaming && isTall && <HeightButton isWhole={isWhole} onChange={setIsWhole} />}
    </div>
  )
}

interface HeightButtonProps {
  isWhole: boolean
  onChange: (isWhole: boolean) => void
}

/** Not drawn again with each piece of the text. */
const HeightButton = memo(function HeightButton({ isWhole, onChange }: HeightButtonProps) {
  const { t } = useTranslation()
  const toggle = () => {
    showsWhole = !isWhole
    onChange(showsWhole)
  }
  return (
    <IconButton
      icon={isWhole ? ChevronsDownUp : ChevronsUpDown}
      label={isWhole ? t('turnCard.showLatestLines') : t('turnCard.showWholeAnswer')}
      onClick={toggle}
      className="absolute -top-2 -right-2 text-muted-foreground"
    />
  )
})
