import type { ComponentProps, ComponentType } from 'react'
import { PanelLeftRounded, SquarePenRounded } from '@/components/icons/line-icons'
import { RozavUvorarLogo } from '@/playground/parts/icons/RozavUvorarLogo'
import { RozavUvorarSymbol } from '@/components/icons/RozavUvorarSymbol'
import { entry } from '../entry'

const iconEntry = (
  id: string,
  name: string,
  description: string,
  component: ComponentType<Pick<ComponentProps<'svg'>, 'className'>>,
  sizes: Record<string, string>,
) => {
  const [first = ''] = Object.values(sizes)
  return entry({
    id,
    name,
    description,
    category: 'Icons',
    component,
    props: [
      {
        name: 'className',
        description: 'Tailwind classes for its size and colour',
        control: { type: 'string' },
        defaultValue: first,
      },
    ],
    variants: Object.entries(sizes).map(([name, className]) => ({ name, props: { className } })),
  })
}

export const iconComponents = [
  iconEntry('app-logo', 'RozavUvorarLogo', 'The symbol of the app with its name', RozavUvorarLogo, {
    Medium: 'h-8',
    Small: 'h-6',
    Large: 'h-12 text-accent-text',
  }),
  iconEntry('app-symbol', 'RozavUvorarSymbol', 'The symbol of the app', RozavUvorarSymbol, {
    Medium: 'size-6',
    Small: 'size-4',
    Large: 'size-10',
  }),
  iconEntry('panel-left-rounded', 'PanelLeftRounded', 'Shows and hides the sidebar', PanelLeftRounded, {
    Default: 'size-5',
    Large: 'size-8',
    Muted: 'size-5 text-muted-foreground',
  }),
  iconEntry('square-pen-rounded', 'SquarePenRounded', 'Begins a new chat', SquarePenRounded, {
    Default: 'size-5',
    Large: 'size-8',
    Primary: 'size-5 text-foreground',
  }),
]
