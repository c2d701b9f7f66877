import type { ComponentType, ReactNode } from 'react'

/** In the order of the list beside the preview: first what one sees of the app, then what that is made of. */
export const CATEGORIES = [
  'Automations',
  'Chat',
  'Island',
  'Browser',
  'Planner',
  'Custom Shadows',
  'Session List',
  'Entity Lists',
  'Edit Popover',
  'Turn Cards',
  'TurnCard Modes',
  'Fullscreen',
  'Chat Messages',
  'Chat Inputs',
  'Toast Messages',
  'Markdown',
  'Icons',
  'OAuth',
  'Messaging',
  'Onboarding',
  'Dadud Setup',
  'Chat Parts',
  'Lists',
  'Documents',
  'Avatars',
  'Controls',
] as const

export type Category = (typeof CATEGORIES)[number]

/** How a prop is edited. */
export type ControlType =
  | { type: 'boolean' }
  | { type: 'string'; placeholder?: string }
  | { type: 'textarea'; placeholder?: string; rows?: number }
  | { type: 'number'; min?: number; max?: number; step?: number }
  | { type: 'select'; options: { label: string; value: string }[] }

export interface PropDefinition {
  name: string
  description?: string
  control: ControlType
  defaultValue: unknown
}

export interface ComponentVariant {
  /** Unique in its entry. */
  name: string
  description?: string
  props: Record<string, unknown>
}

/** A component as the gallery shows it. */
export interface ComponentEntry {
  /** Unique among all entries. */
  id: string
  name: string
  category: Category
  description: string
  component: ComponentType<Record<string, unknown>>
  props: PropDefinition[]
  variants?: ComponentVariant[]
  /** What else the component gets. Made anew for each drawing, and outdone by props and variants. */
  mockData?: () => Record<string, unknown>
  wrapper?: ComponentType<{ children: ReactNode }>
  /** "full" gives it the whole box; by default it stands in the middle. */
  layout?: 'centered' | 'top' | 'full'
  previewOverflow?: 'auto' | 'hidden' | 'visible'
}

type PropDefinitionOf<Props> = {
  [Name in keyof Props & string]: PropDefinition & { name: Name; defaultValue: Props[Name] }
}[keyof Props & string]

interface EntryOf<Props> extends Omit<ComponentEntry, 'component' | 'props' | 'variants' | 'mockData'> {
  component: ComponentType<Props>
  props?: PropDefinitionOf<NoInfer<Props>>[]
  variants?: { name: string; description?: string; props: Partial<NoInfer<Props>> }[]
  mockData?: () => Partial<NoInfer<Props>>
}

/** Checks all values against the component's own props. */
export function entry<Props extends object>(given: EntryOf<Props>): ComponentEntry {
  return { props: [], ...given } as unknown as ComponentEntry
}
