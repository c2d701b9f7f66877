/*
 * Shows a stack of image cards with a counter above it, from an array or from JSON text. The
 * chosen index is stored together with the array it belongs to, so new items start at the first
 * card without an effect to reset it. Text that yields no cards leads to a message instead of the
 * stack.
 */
import { ImageCardStack, type ImageCard } from '@lumet/ui/markdown/blocks/ImageCardStack'
import { useMemo, useState } from 'react'

/** The pictures may come as the text that was typed for them. */
export function ImageCardStackPlayground({
  items,
  maxRotate,
}: {
  items: ImageCard[] | string
  maxRotate: number
}) {
  // Must be memoised: parsing text on every render would give a new array each time, which never
  // equals the stored one, and the index would stay at 0.
  const cards = useMemo(() => (typeof items === 'string' ? parseCards(items) : items), [items])
  const [current, setCurrent] = useState({ index: 0, of: cards })
  // Other pictures begin with the first.
  const index = current.of === cards ? current.index : 0
  return (
    <div className="flex size-full flex-col gap-3 p-4 text-sm">
      <header className="flex justify-between text-muted-foreground">
        <span>
          Active card: {Math.min(index + 1, Math.max(cards.length, 1))} / {cards.length}
        </span>
        <span>Swipe left/right on top card</span>
      </header>
      <div className="grid min-h-0 flex-1 place-items-center overflow-hidden rounded-lg border">
        {cards.length > 0 ? (
          <div className="w-full">
            <ImageCardStack
              items={cards}
              currentIndex={index}
              onIndexChange={(next) => setCurrent({ index: next, of: cards })}
              maxRotate={maxRotate}
              maxHeight={320}
            />
          </div>
        ) : (
          <p className="text-muted-foreground">Invalid or empty items JSON</p>
        )}
      </div>
    </div>
  )
}

function parseCards(text: string): ImageCard[] {
  try {
    const cards: unknown = JSON.parse(text)
    // Looks at the outer value only, not at the entries: an object or a number gives no cards,
    // just like text that fails to parse.
    return Array.isArray(cards) ? (cards as ImageCard[]) : []
  } catch {
    return []
  }
}
