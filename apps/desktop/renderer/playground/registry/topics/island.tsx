import type { ComponentProps } from 'react'
import { IslandDemo } from '../../demos/island/IslandDemo'
import { ISLAND_VIEWS } from '../../demos/island/island-views'
import { entry } from '../entry'

export const containerTransitionsComponents = [
  entry({
    id: 'container-transition-popover-confirm',
    name: 'Island Scratch (Toolbar → Confirm)',
    category: 'Island',
    description: 'A small floating panel that grows into other views',
    component: (props: ComponentProps<typeof IslandDemo>) => (
      <IslandDemo key={props.initialView} {...props} />
    ),
    layout: 'full',
    variants: Object.entries(ISLAND_VIEWS).map(([name, initialView]) => ({ name, props: { initialView } })),
    mockData: () => ({ initialView: 'compact' as const }),
  }),
]
