/*
 * Shows two lists of shadow specs as cards, with one switch that can limit both to entries without
 * an explicit border. The switch lives in the top component and is passed down; each section
 * filters its own list and shows how many entries are left. A card prints the shadow and border as
 * text and applies the preview class and style to a sample box. The text and the preview are
 * separate fields of a spec, so the card shows whatever the spec says without comparing them.
 */
import { Button } from '@lumet/ui/controls/Button'
import { cn } from '@lumet/ui/lib/cn'
import { useState } from 'react'
import { activeShadowSpecs, runtimeShadowSpecs, type ShadowKind, type ShadowSpec } from './shadow-specs'

/**
 * A Record over the kinds, so a new kind needs a colour before this compiles. The 'class' entry
 * also colours the badge of an explicit border, so changing it changes both.
 */
const kindBadgeClass: Record<ShadowKind, string> = {
  class: 'bg-success/10 text-success-text',
  inline: 'bg-info/10 text-info-text',
  arbitrary: 'bg-destructive/10 text-destructive-text',
  runtime: 'bg-accent/10 text-accent-text',
}

/** What is left to be drawn with an approved shadow. */
export function CustomShadowsAudit() {
  const [isShadowOnly, setShadowOnly] = useState(false)
  // Called as a plain function, not rendered as a component, so the buttons aren't a new component
  // type on each render and keep their DOM nodes and focus. The value is the state that the button
  // sets: false for all, true for shadow-only.
  const filter = (name: string, value: boolean) => (
    <Button
      size="sm"
      variant="ghost"
      aria-pressed={isShadowOnly === value}
      className={cn(isShadowOnly === value && 'bg-background shadow-minimal')}
      onClick={() => setShadowOnly(value)}
    >
      {name}
    </Button>
  )
  return (
    <div className="flex max-w-[1200px] flex-col gap-6 p-6 text-sm">
      <header>
        <h3 className="text-base font-semibold">Custom Shadows Audit</h3>
        <p className="text-muted-foreground">
          Components and run-time overlays that still draw shadows of their own, with the shadow and the
          border of each. What is resolved is taken off the lists, so that only open work remains.
        </p>
      </header>
      <div className="flex items-center gap-2">
        Filter:
        {filter('All', false)}
        {filter('Shadow-only (no explicit border)', true)}
      </div>
      <Section title="Active UI components" specs={activeShadowSpecs} isShadowOnly={isShadowOnly} />
      <Section
        title="Runtime overlays (main process)"
        specs={runtimeShadowSpecs}
        isShadowOnly={isShadowOnly}
      />
    </div>
  )
}

interface SectionProps {
  title: string
  specs: ShadowSpec[]
  isShadowOnly: boolean
}

function Section({ title, specs, isShadowOnly }: SectionProps) {
  // With the switch off each spec passes; with it on only those without an explicit border do. Of
  // the three active specs just the inline code remains, so the header reads 1/3.
  const shown = specs.filter(({ hasExplicitBorder }) => !isShadowOnly || !hasExplicitBorder)
  // The total comes from the unfiltered list, so the header still tells how much is hidden. The
  // message for an empty section also appears when the list itself has no entries.
  return (
    <section className="flex flex-col gap-3">
      <header className="flex justify-between">
        <h4 className="font-medium">{title}</h4>
        <span className="text-muted-foreground">
          {shown.length}/{specs.length} items
        </span>
      </header>
      {shown.length > 0 ? (
        <div className="grid grid-cols-1 gap-4 md:grid-cols-2 xl:grid-cols-3">
          {shown.map((spec) => (
            <ShadowSpecCard key={spec.id} {...spec} />
          ))}
        </div>
      ) : (
        <p className="rounded-lg border p-4 text-muted-foreground">
          No items in this section match the current filter.
        </p>
      )}
    </section>
  )
}

/**
 * Gets the spec spread into its props, so the parameter is the whole spec; the key is taken by
 * React and isn't among them.
 */
function ShadowSpecCard(spec: ShadowSpec) {
  const { component, file, kind, hasExplicitBorder, note } = spec
  // The min-w-0 classes let the flex children shrink below the width of their text, without which
  // the truncation of name and path would not take effect. The full path stays readable in the
  // title.
  return (
    <article className="flex min-w-0 flex-col gap-3 rounded-[10px] border p-4 text-xs">
      <header className="flex items-start gap-2">
        <div className="min-w-0 flex-1">
          <h5 className="truncate text-sm font-medium">{component}</h5>
          <p className="truncate text-muted-foreground" title={file}>
            {file}
          </p>
        </div>
        <Badge className={hasExplicitBorder ? kindBadgeClass.class : 'bg-foreground/5'}>
          Border: {hasExplicitBorder ? 'Yes' : 'No'}
        </Badge>
        <Badge className={cn('uppercase', kindBadgeClass[kind])}>{kind}</Badge>
      </header>
      <ValueBlock label="Shadow" value={spec.shadow} />
      <ValueBlock label="Border" value={spec.border} />
      <div className="rounded-md bg-foreground/2 p-4">
        <div className={cn('bg-background px-3 py-2', spec.previewClassName)} style={spec.previewStyle}>
          Shadow + border preview
        </div>
      </div>
      {note && <p className="text-muted-foreground">{note}</p>}
    </article>
  )
}

/**
 * Doesn't shrink, so in a narrow card the name gives way and the badges stay whole.
 */
const Badge = ({ className, children }: { className: string; children: React.ReactNode }) => (
  <span className={cn('shrink-0 rounded-sm px-1.5 py-0.5 text-2xs font-medium', className)}>{children}</span>
)

/**
 * Shadow values can be long, so they may break at any character instead of widening the card.
 */
const ValueBlock = ({ label, value }: { label: string; value: string }) => (
  <div>
    <p className="text-2xs tracking-wide text-muted-foreground uppercase">{label}</p>
    <p className="rounded-sm bg-foreground/3 px-2 py-1 font-mono wrap-anywhere">{value}</p>
  </div>
)
