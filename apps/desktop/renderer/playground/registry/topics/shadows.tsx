import { cn } from '@lumet/ui/lib/cn'
import type { CSSProperties } from 'react'
import { entry } from '../entry'

const SHADOWS = [
  'shadow-none',
  'shadow-xs',
  'shadow-thin',
  'shadow-minimal',
  'shadow-middle',
  'shadow-strong',
  'shadow-modal-small',
  'shadow-panel-focused',
  'shadow-bottom-border',
  'shadow-bottom-border-thin',
  'popover-styled',
]
const COLORS = ['foreground', 'accent', 'info', 'success', 'destructive']

function ShadowAudit({ className }: { className: string }) {
  const box = cn('grid h-16 w-40 place-items-center text-xs', className)
  return (
    <div className="flex flex-wrap gap-6 p-8">
      {SHADOWS.map((name) => (
        <div key={name} className={cn(box, name)}>
          <span>{name}</span>
        </div>
      ))}
      {COLORS.map((name) => (
        <div
          key={name}
          className={cn(box, 'shadow-tinted')}
          style={{ '--shadow-color': `var(--${name}-rgb)` } as CSSProperties}
        >
          <span>tinted, {name}</span>
        </div>
      ))}
    </div>
  )
}

export const customShadowsComponents = [
  entry({
    id: 'shadow-audit',
    name: 'Shadows',
    category: 'Custom Shadows',
    description: 'All shadows of the theme beside each other',
    component: ShadowAudit,
    layout: 'top',
    props: [{ name: 'className', control: { type: 'string' }, defaultValue: 'rounded-lg' }],
    variants: [
      { name: 'Round', props: { className: 'rounded-full' } },
      { name: 'On a raised background', props: { className: 'rounded-lg bg-background-elevated' } },
    ],
  }),
]
