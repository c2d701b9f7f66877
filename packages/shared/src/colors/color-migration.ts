import type { EntityColor } from './entity-color'

/** Older versions stored the class name that the page used, or a bare hex text. */
const LEGACY_COLORS = new Map([
  ['text-accent', 'accent'],
  ['text-info', 'info'],
  ['text-success', 'success'],
  ['text-error', 'destructive'],
  ['text-destructive', 'destructive'],
  ['text-foreground', 'foreground'],
  ['text-warning', 'info'],
])

interface Colored {
  color?: EntityColor
}

interface ColoredTree extends Colored {
  children?: ColoredTree[]
}

/** What a colour of an older version becomes; nothing for any other value. */
export function migrateColorValue(value: unknown): { migrated: EntityColor; changed: true } | undefined {
  if (typeof value !== 'string') return undefined
  const known = LEGACY_COLORS.get(value)
  if (known) return { migrated: known, changed: true }
  const opacity = /^text-foreground\/(\d+)$/.exec(value)?.[1]
  if (opacity) return { migrated: `foreground/${Math.min(Number(opacity), 100)}`, changed: true }
  if (/^#([0-9a-f]{6}|[0-9a-f]{8})$/i.test(value)) return { migrated: { light: value }, changed: true }
  return undefined
}

/** Changes the colours in place, and tells whether there was one to change. */
export function migrateStatusColors(config: { statuses: Colored[] }): boolean {
  return migrateTree(config.statuses)
}

export function migrateLabelColors(config: { labels: ColoredTree[] }): boolean {
  return migrateTree(config.labels)
}

function migrateTree(entries: ColoredTree[]): boolean {
  let changed = false
  for (const entry of entries) {
    const migration = migrateColorValue(entry.color)
    if (migration) entry.color = migration.migrated
    if (migration) changed = true
    if (entry.children?.length && migrateTree(entry.children)) changed = true
  }
  return changed
}
