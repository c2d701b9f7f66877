import { cn } from '../lib/cn'

const MIRRORED = ['bg-', 'text-', 'border-', 'ring-', 'opacity-']

/** Adds each hover look as the look of the open state too; what the classes say of that state themselves holds. */
export function mirrorHoverToOpen<T extends string | undefined>(classes: T): T | string {
  if (!classes) return classes
  const copies = classes
    .trim()
    .split(/\s+/)
    .filter((name) => {
      const utility = name.split('hover:').slice(1).join('hover:').split(':').at(-1) ?? ''
      return MIRRORED.some((start) => utility.startsWith(start))
    })
    .map((name) => name.replace('hover:', 'data-[state=open]:'))
  return cn(copies, classes)
}
