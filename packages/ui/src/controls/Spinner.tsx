import { cn } from '../lib/cn'

const PETALS = [0, 1, 2, 3, 4, 5, 6, 7]

/**
 * Takes its size from the font size and its colour from the text around it. It turns as a whole, from one petal to the
 * next, on a layer of its own: only so the page itself has nothing to draw for it.
 */
export function Spinner({ className }: { className?: string }) {
  return (
    <svg
      data-slot="spinner"
      aria-hidden
      viewBox="0 0 16 16"
      className={cn('size-[1em] shrink-0 animate-petal will-change-transform', className)}
      stroke="currentColor"
      strokeWidth="1.6"
      strokeLinecap="round"
    >
      {PETALS.map((i) => (
        <path
          key={i}
          d="M8 2v2.6"
          transform={`rotate(${i * 45} 8 8)`}
          opacity={0.2 + (i || PETALS.length) * 0.1}
        />
      ))}
    </svg>
  )
}
