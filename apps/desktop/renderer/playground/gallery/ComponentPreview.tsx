/*
 * Shows the chosen entry under its name and description, in a box with a size the user can drag.
 * The size lives in stored state; the header displays it, the box takes it as its style, and three
 * handles write it back. Reading and dragging both hold each side to a smallest length. The
 * entry's layout decides how the box and its content are placed.
 */
import { Button } from '@lumet/ui/controls/Button'
import { cn } from '@lumet/ui/lib/cn'
import { usePointerDrag } from '@/hooks/use-pointer-drag'
import type { ComponentEntry } from '../registry/entry'
import { EntryStage } from './EntryStage'
import { useStoredState, type StoredForm } from './use-stored-state'

interface Size {
  width: number
  height: number
}

/**
 * Must stay one shared object, since `write` recognises the default by identity and not by its
 * numbers.
 */
const DEFAULT_SIZE: Size = { width: 800, height: 600 }
const MIN_SIDE = 100

/**
 * Turns the size into stored text and back. Whatever cannot be used falls back to the default and
 * never throws.
 */
const previewSize: StoredForm<Size> = {
  read(stored) {
    try {
      // Nothing stored is read as an empty object, which then fails the number check. A stored
      // `null` throws on being taken apart and ends in the catch.
      const { width, height } = JSON.parse(stored ?? '{}') as Partial<Size>
      if (typeof width !== 'number' || typeof height !== 'number') return DEFAULT_SIZE
      // A stored 40 × 700 comes back as 100 × 700.
      return { width: Math.max(MIN_SIDE, width), height: Math.max(MIN_SIDE, height) }
    } catch {
      return DEFAULT_SIZE
    }
  },
  // The default is given out as null, so after a reset no numbers are kept. A box dragged back to
  // exactly 800 × 600 is another object and is written as JSON.
  write: (size) => (size === DEFAULT_SIZE ? null : JSON.stringify(size)),
}

/** The component in a box whose edges can be dragged. */
export function ComponentPreview({
  entry,
  props,
}: {
  entry: ComponentEntry
  props: Record<string, unknown>
}) {
  const { name, description, layout = 'centered' } = entry
  // The entry's own choice comes first; otherwise a full layout hides what sticks out and the
  // others scroll.
  const overflow = entry.previewOverflow ?? (layout === 'full' ? 'hidden' : 'auto')
  const [size, setSize] = useStoredState('preview-size', previewSize)
  return (
    <main className="flex min-w-0 flex-1 flex-col bg-foreground/2">
      <header className="shrink-0 border-b bg-background px-5 py-3">
        <h2 className="text-base font-semibold">{name}</h2>
        <div className="flex flex-wrap items-center gap-x-3 text-sm text-muted-foreground">
          <p>{description}</p>
          <span className="font-mono text-xs">
            {Math.round(size.width)} × {Math.round(size.height)}
          </span>
          <Button variant="link" size="sm" className="h-auto p-0" onClick={() => setSize(DEFAULT_SIZE)}>
            Reset
          </Button>
        </div>
      </header>
      <div className={cn('flex min-h-0 flex-1 overflow-auto p-6', layout === 'top' && 'items-start')}>
        <div className={cn('relative mx-auto shrink-0', layout !== 'top' && 'my-auto')} style={size}>
          <div
            data-preview
            className={cn(
              'size-full rounded-lg border bg-background',
              layout === 'centered' && 'grid grid-cols-1 place-items-center',
            )}
            style={{ overflow }}
          >
            <EntryStage entry={entry} props={props} />
          </div>
          <ResizeHandle size={size} onResize={setSize} sides={['width']} />
          <ResizeHandle size={size} onResize={setSize} sides={['height']} />
          <ResizeHandle size={size} onResize={setSize} sides={['width', 'height']} />
        </div>
      </div>
    </main>
  )
}

/**
 * The keys are the joined `sides` of a handle, so the order counts: height before width would find
 * no classes.
 */
const HANDLES: Record<string, string> = {
  width: 'inset-y-0 -right-1 w-2 cursor-ew-resize',
  height: 'inset-x-0 -bottom-1 h-2 cursor-ns-resize',
  'width,height': '-right-1 -bottom-1 size-3 cursor-nwse-resize',
}

interface ResizeHandleProps {
  size: Size
  onResize: (size: Size) => void
  sides: (keyof Size)[]
}

function ResizeHandle({ size, onResize, sides }: ResizeHandleProps) {
  const drag = usePointerDrag(
    () => size,
    (start, x, y) => {
      // Both sides are worked out from the size at the start, but only those in `sides` are taken
      // over. From 800 × 600, a move of -750 across and 40 down on the width handle gives 100 ×
      // 600: 50 is raised to the minimum and the height stays.
      const moved = { width: start.width + x, height: start.height + y }
      onResize({
        ...start,
        ...Object.fromEntries(sides.map((side) => [side, Math.max(MIN_SIDE, moved[side])])),
      })
    },
  )
  return <div {...drag} className={cn('absolute touch-none', HANDLES[sides.join()])} />
}
