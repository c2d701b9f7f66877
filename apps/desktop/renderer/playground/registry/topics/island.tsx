/*
 * Registers one playground entry that starts the island demo from a chosen view.
 */
import type { ComponentProps } from 'react'
import { ToolbarToConfirmTransitionDemo } from '../../demos/island/ToolbarToConfirmTransitionDemo'
import { entry } from '../entry'
import { choice } from '../prop-controls'

export const containerTransitionsComponents = [
  entry({
    id: 'container-transition-popover-confirm',
    name: 'Island Scratch (Toolbar → Confirm)',
    category: 'Island',
    description:
      'Generic Island + IslandContentView primitives with backstack navigation and unified transitions.',
    // The view is also the `key`, so a change of `initialView` makes React drop the demo and mount
    // a new one. State from the earlier view goes with it, and a value read only at mounting is
    // read again.
    component: (props: ComponentProps<typeof ToolbarToConfirmTransitionDemo>) => (
      <ToolbarToConfirmTransitionDemo key={props.initialView} {...props} />
    ),
    props: [
      choice('initialView', 'Initial island view', 'compact', {
        Compact: 'compact',
        'Confirm: Follow up': 'confirm-follow-up',
        'Confirm: Ask inline': 'confirm-ask-inline',
      }),
    ],
    variants: [
      { name: 'Compact', props: { initialView: 'compact' } },
      { name: 'Follow up Confirm', props: { initialView: 'confirm-follow-up' } },
      { name: 'Ask Inline Confirm', props: { initialView: 'confirm-ask-inline' } },
    ],
  }),
]
