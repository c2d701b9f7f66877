import { clsx, type ClassValue } from 'clsx'
import { extendTailwindMerge } from 'tailwind-merge'

// Only names that Tailwind doesn't know by itself; without them two shadows would both stay.
const merge = extendTailwindMerge({
  extend: {
    theme: {
      shadow: [
        'minimal',
        'tinted',
        'thin',
        'middle',
        'strong',
        'panel-focused',
        'modal-small',
        'bottom-border',
        'bottom-border-thin',
      ],
      text: ['2xs'],
    },
    classGroups: {
      z: [
        'base',
        'local',
        'sticky',
        'titlebar',
        'panel',
        'tooltip',
        'modal',
        'dropdown',
        'overlay',
        'fullscreen',
        'floating-backdrop',
        'floating-menu',
        'island-overlay',
        'island',
        'island-popover',
        'splash',
      ].map((layer) => `z-${layer}`),
    },
  },
})

/** Joins classes; of two that set the same thing the later one holds. */
export function cn(...classes: ClassValue[]): string {
  return merge(clsx(classes))
}
