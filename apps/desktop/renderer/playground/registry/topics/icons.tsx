/*
 * Registers icon entries that share one shape: a component, a single editable prop, `className`,
 * and a few named sets of classes to show it with.
 */
import type { ComponentProps, ComponentType } from 'react'
import { PanelLeftRounded, SquarePenRounded } from '@/components/icons/line-icons'
import { RozavUvorarLogo } from '@/playground/parts/icons/RozavUvorarLogo'
import { RozavUvorarSymbol } from '@/components/icons/RozavUvorarSymbol'
import { entry } from '../entry'
import { text } from '../prop-controls'

/**
 * Unfolds the short map of variants, in the order written: `{ Small: 'h-6' }` becomes one variant
 * named 'Small' with `className: 'h-6'`. A variant's string is the whole `className`, not an
 * addition to `classes`, so one that changes the colour has to repeat the size.
 */
const iconEntry = (
  id: string,
  name: string,
  description: string,
  component: ComponentType<Pick<ComponentProps<'svg'>, 'className'>>,
  classes: string,
  variants: Record<string, string>,
) =>
  entry({
    id,
    name,
    description,
    category: 'Icons',
    component,
    props: [text('className', 'Tailwind classes for its size and colour', classes)],
    variants: Object.entries(variants).map(([name, className]) => ({ name, props: { className } })),
  })

/**
 * The logo's classes set only a height, leaving its width to the component; the other icons set
 * both.
 */
export const iconComponents = [
  iconEntry(
    'lumet-agents-logo',
    'RozavUvorarLogo',
    'Full Orvan Code branding logo with text',
    RozavUvorarLogo,
    'h-8',
    { Small: 'h-6', Medium: 'h-8', Large: 'h-12' },
  ),
  iconEntry(
    'lumet-agents-symbol',
    'RozavUvorarSymbol',
    'Orvan Code "E" pixel art symbol icon (brand color: #9570BE)',
    RozavUvorarSymbol,
    'h-6 w-6',
    { Small: 'h-4 w-4', Medium: 'h-6 w-6', Large: 'h-10 w-10' },
  ),
  iconEntry(
    'panel-left-rounded',
    'PanelLeftRounded',
    'Sidebar toggle icon with rounded corners',
    PanelLeftRounded,
    'h-5 w-5',
    { Default: 'h-5 w-5', Large: 'h-8 w-8', Muted: 'h-5 w-5 text-muted-foreground' },
  ),
  iconEntry(
    'square-pen-rounded',
    'SquarePenRounded',
    'New chat/compose icon with rounded corners',
    SquarePenRounded,
    'h-5 w-5',
    { Default: 'h-5 w-5', Large: 'h-8 w-8', Primary: 'h-5 w-5 text-foreground' },
  ),
]
