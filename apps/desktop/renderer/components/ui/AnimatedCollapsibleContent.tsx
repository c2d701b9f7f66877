import { AnimatePresence, motion } from 'motion/react'
import type { ReactNode } from 'react'

export const springTransition = { type: 'spring', stiffness: 1400, damping: 75 } as const

interface AnimatedCollapsibleContentProps {
  isOpen: boolean
  children: ReactNode
  className?: string
}

/** Grows and shrinks with its content. What is open from the start is there at once. */
export function AnimatedCollapsibleContent({ isOpen, children, className }: AnimatedCollapsibleContentProps) {
  return (
    <AnimatePresence initial={false}>
      {isOpen && (
        <motion.div
          initial={{ height: 0, opacity: 0 }}
          animate={{ height: 'auto', opacity: 1 }}
          exit={{ height: 0, opacity: 0 }}
          transition={springTransition}
          // Shadows and focus rings at its sides stay whole.
          style={{ clipPath: 'inset(0 -20px)' }}
          className={className}
        >
          {children}
        </motion.div>
      )}
    </AnimatePresence>
  )
}
