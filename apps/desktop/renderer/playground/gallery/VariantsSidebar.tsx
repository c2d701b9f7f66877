/*
 * Shows the variants of an entry as buttons and its props as editors, or a short note if it has
 * neither. Both report to the caller, which owns the props and the selected variant. New values
 * come back down as props, so the panel keeps no copy.
 */
import { cn } from '@lumet/ui/lib/cn'
import type { ReactNode } from 'react'
import type { ComponentEntry, ComponentVariant } from '../registry/entry'
import { PropControl } from './PropControl'

interface VariantsSidebarProps {
  entry: ComponentEntry
  /**
   * Compared by name, so the variant names of an entry must be unique; undefined marks none.
   */
  selectedVariant: string | undefined
  onVariantSelect: (variant: ComponentVariant) => void
  props: Record<string, unknown>
  /**
   * Receives the whole set of props and not only the change. With `{ a: 1, b: 1 }`, setting b to 2
   * hands over `{ a: 1, b: 2 }`, so the other edits survive.
   */
  onPropsChange: (props: Record<string, unknown>) => void
}

export function VariantsSidebar(given: VariantsSidebarProps) {
  const { entry, selectedVariant, onVariantSelect, props, onPropsChange } = given
  // An entry may leave out its variants, but its list of props must be there. The key of each
  // editor below includes the entry's id: without it, two entries with a prop of the same name
  // would share one editor and its half-typed number.
  const { variants = [], props: definitions } = entry
  return (
    <aside className="flex w-72 shrink-0 flex-col gap-6 overflow-y-auto border-l p-4">
      {variants.length > 0 && (
        <Section title="Variants">
          {variants.map((variant) => (
            <button
              key={variant.name}
              type="button"
              data-variant
              aria-pressed={variant.name === selectedVariant}
              onClick={() => onVariantSelect(variant)}
              className={cn(
                'w-full rounded-md border px-3 py-1.5 text-left text-sm hover:bg-foreground/4',
                variant.name === selectedVariant && 'border-accent bg-accent/8',
              )}
            >
              {variant.name}
              {variant.description && (
                <span className="line-clamp-2 text-xs text-muted-foreground">{variant.description}</span>
              )}
            </button>
          ))}
        </Section>
      )}
      {definitions.length > 0 && (
        <Section title="Props">
          {definitions.map((definition) => (
            <PropControl
              key={`${entry.id} ${definition.name}`}
              definition={definition}
              value={props[definition.name]}
              onChange={(value) => onPropsChange({ ...props, [definition.name]: value })}
            />
          ))}
        </Section>
      )}
      {variants.length + definitions.length === 0 && (
        <p className="text-sm text-muted-foreground italic">No variants or props defined.</p>
      )}
    </aside>
  )
}

/**
 * Gives both groups the same heading and spacing; the caller leaves it out when a group is empty.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex flex-col gap-3">
      <h3 className="text-2xs font-medium tracking-wide text-muted-foreground uppercase">{title}</h3>
      {children}
    </section>
  )
}
