/*
 * Shows up to three pictures as a pile and turns a sideways drag of the top one, or a click on an
 * arrow, into a new index. The parent owns that index: the pile reports the wanted one through
 * onIndexChange and moves on once it comes back as currentIndex. The only state held here is the
 * drag under way, which hold starts, pointer moves extend and release settles.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useState, type PointerEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../../controls/IconButton'
import { cn } from '../../lib/cn'

export interface ImageCard {
  src: string
  label?: string
  /** Width divided by height. */
  ratio?: number
}

export interface ImageCardStackProps {
  items: ImageCard[]
  currentIndex: number
  onIndexChange: (index: number) => void
  /** How far, in degrees, the cards below lie askew at most. */
  maxRotate?: number
  maxHeight?: number
  /** A press on the top card that doesn't move it. */
  onOpen?: () => void
}

const SWIPE_PX = 60
const SHOWN_CARDS = 3

/** Pictures on a pile: the top one is pushed to the left or right to see the next or the one before. */
export function ImageCardStack({
  items,
  currentIndex,
  onIndexChange,
  maxRotate = 4,
  maxHeight = 320,
  onOpen,
}: ImageCardStackProps) {
  const { t } = useTranslation()
  const [drag, setDrag] = useState<{ from: number; by: number }>()
  // Adding the length before the remainder keeps a step back from the first card in range: with 5
  // items, (0 - 1 + 5) % 5 gives 4.
  const turn = (step: number) => onIndexChange((currentIndex + step + items.length) % items.length)

  const release = () => {
    if (!drag) return
    // Cleared whatever follows, so that the card goes back to the middle also when the drag was
    // too short to turn the pile.
    setDrag(undefined)
    // Less than 4 px still counts as a click, more than SWIPE_PX turns the pile, and what lies
    // between does nothing. A drag of -80, to the left, brings the next card.
    if (Math.abs(drag.by) < 4) onOpen?.()
    else if (items.length > 1 && Math.abs(drag.by) > SWIPE_PX) turn(drag.by < 0 ? 1 : -1)
  }
  const hold = (event: PointerEvent) => {
    if (event.button !== 0) return
    // Moves and the release then still reach this picture when the pointer has left it.
    event.currentTarget.setPointerCapture(event.pointerId)
    setDrag({ from: event.clientX, by: 0 })
  }
  // With two items, a fixed three would wrap round and give two cards the same index, and so the
  // same key.
  const shown = Math.min(SHOWN_CARDS, items.length)
  const label = items[currentIndex]?.label
  return (
    <div className="flex flex-col items-center gap-2">
      <div className="relative w-full touch-pan-y select-none" style={{ height: maxHeight }}>
        {Array.from({ length: shown }, (_, i) => shown - 1 - i).map((depth) => {
          // The deepest card comes first and depth 0 last, so the top one is painted over the
          // others. Behind the last of 5 cards, the index wraps to 0.
          const index = (currentIndex + depth) % items.length
          const { src, label: name, ratio } = items[index]!
          const isTop = depth === 0
          const by = isTop ? (drag?.by ?? 0) : 0
          // The top card tilts as it is dragged, by 2 degrees at 80 px.
          const rotate = isTop ? by / 40 : askew(index) * maxRotate
          return (
            <div
              key={index}
              className="pointer-events-none absolute inset-4 flex items-center justify-center"
              style={{ transform: `translateX(${by}px) rotate(${rotate}deg)` }}
            >
              <img
                src={src}
                alt={name ?? ''}
                draggable={false}
                className={cn(
                  'max-h-full max-w-[85%] picture-paper rounded-lg object-contain shadow-middle',
                  isTop && 'pointer-events-auto cursor-pointer',
                )}
                style={{ aspectRatio: ratio }}
                onPointerDown={isTop ? hold : undefined}
                onPointerMove={(event) => drag && setDrag({ ...drag, by: event.clientX - drag.from })}
                onPointerUp={release}
                onPointerCancel={() => setDrag(undefined)}
              />
            </div>
          )
        })}
      </div>
      <div className="flex h-7 max-w-full items-center gap-1 text-xs text-muted-foreground">
        {items.length > 1 && (
          <IconButton icon={ChevronLeft} label={t('markdown.previousImage')} onClick={() => turn(-1)} />
        )}
        <span className="truncate tabular-nums">
          {label}
          {items.length > 1 && `${label ? ' · ' : ''}${currentIndex + 1} / ${items.length}`}
        </span>
        {items.length > 1 && (
          <IconButton icon={ChevronRight} label={t('markdown.nextImage')} onClick={() => turn(1)} />
        )}
      </div>
    </div>
  )
}

/** Between -1 and 1, the same for a card each time. */
function askew(index: number): number {
  return Math.sin((index + 1) * 12.9898)
}
