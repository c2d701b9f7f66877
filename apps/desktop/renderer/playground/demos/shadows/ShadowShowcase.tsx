/*
 * Shows each approved shadow class on a card with its name, a note and a live sample. One array
 * drives the whole grid: the class name in an entry is the key, the heading and the class that the
 * sample applies. The sample has two forms, since separator shadows need stacked rows to make
 * sense while the others need a raised surface.
 */
import { cn } from '@lumet/ui/lib/cn'
import type { CSSProperties } from 'react'

interface AllowedShadowVariant {
  className: string
  note: string
}

/**
 * Class names must be unique, as they serve as React keys, and written out in full, because
 * Tailwind finds classes by scanning the source text and would miss names put together at run
 * time.
 */
const allowedShadowVariants: AllowedShadowVariant[] = [
  { className: 'shadow-none', note: 'No shadow — explicit opt-out.' },
  { className: 'shadow-xs', note: 'The styling kit’s own, very subtle base elevation.' },
  { className: 'shadow-minimal', note: 'Design-system default panel elevation.' },
  {
    className: 'shadow-tinted',
    note: 'Tinted elevation using --shadow-color (semantic/accent contexts).',
  },
  { className: 'shadow-thin', note: 'Thin border + light blur stack.' },
  { className: 'shadow-middle', note: 'Mid-depth layered elevation for larger surfaces.' },
  { className: 'shadow-strong', note: 'High-elevation layered shadow.' },
  { className: 'shadow-panel-focused', note: 'Focus-like elevated treatment with emphasis ring.' },
  { className: 'shadow-modal-small', note: 'Modal/dropdown depth profile.' },
  { className: 'shadow-bottom-border', note: 'Inset bottom separator (1.5px).' },
  { className: 'shadow-bottom-border-thin', note: 'Inset bottom separator (1px).' },
]

/** All shadows that pages may use. */
export function ShadowShowcase() {
  return (
    <div className="flex max-w-[1200px] flex-col gap-6 p-6 text-sm">
      <header>
        <h3 className="text-base font-semibold">Shadow Showcase</h3>
        <p className="text-muted-foreground">
          The approved shadows of the app’s pages, to be used instead of arbitrary values or inline styles.
        </p>
      </header>
      <div className="grid grid-cols-1 gap-4 md:grid-cols-2 xl:grid-cols-3">
        {allowedShadowVariants.map((variant) => (
          <article key={variant.className} className="flex flex-col gap-3 rounded-[10px] border p-4">
            <div>
              <h4 className="font-mono text-xs font-medium">{variant.className}</h4>
              <p className="text-xs text-muted-foreground">{variant.note}</p>
            </div>
            <VariantPreview {...variant} />
          </article>
        ))}
      </div>
    </div>
  )
}

/**
 * The cast is needed because the React type for styles doesn't list custom properties.
 */
const ACCENT = { '--shadow-color': 'var(--accent-rgb)' } as CSSProperties

function VariantPreview({ className }: AllowedShadowVariant) {
  // The prefix matches both the normal and the thin separator, and would match a later class that
  // starts the same way. The class goes on the first two rows only, so the last one shows how a
  // list ends without a line.
  if (className.startsWith('shadow-bottom-border')) {
    return (
      <div className="overflow-hidden rounded-[8px] border text-xs *:px-3 *:py-2">
        <div className={className}>Row 1</div>
        <div className={className}>Row 2</div>
        <div>Last row (no separator)</div>
      </div>
    )
  }
  // Only the tinted shadow gets the colour variable, set on the very element that has the class;
  // the others get no inline style.
  return (
    <div className="rounded-[8px] bg-foreground/2 p-6">
      <div
        className={cn('rounded-[8px] bg-background px-4 py-3 text-xs', className)}
        style={className === 'shadow-tinted' ? ACCENT : undefined}
      >
        <span>Preview surface</span>
      </div>
    </div>
  )
}
