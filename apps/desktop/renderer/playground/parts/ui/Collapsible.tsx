import { Collapsible as Primitive } from 'radix-ui'

// A block that its trigger opens and closes. With `AnimatedCollapsibleContent` as its content, it grows and shrinks.
export const Collapsible = Primitive.Root
export const CollapsibleTrigger = Primitive.Trigger
export const CollapsibleContent = Primitive.Content
