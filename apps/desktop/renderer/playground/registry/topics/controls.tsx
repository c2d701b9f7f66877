/*
 * Gathers the basic controls of the UI library into small demos: buttons, form fields, a scrolling
 * list and a collapsible part. Controls in the playground set the props of a demo, which passes
 * them on to the pieces it shows. The fields and the collapsible hold their own state, so they can
 * be operated without anything being saved.
 */
import { Button } from '@lumet/ui/controls/Button'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { Input } from '@lumet/ui/controls/Input'
import { Kbd, KbdGroup } from '@lumet/ui/controls/Kbd'
import { Label } from '@lumet/ui/controls/Label'
import { ScrollArea } from '@lumet/ui/controls/ScrollArea'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@lumet/ui/controls/Select'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { Switch } from '@lumet/ui/controls/Switch'
import { Textarea } from '@lumet/ui/controls/Textarea'
import { Database, Plus } from 'lucide-react'
import { useState } from 'react'
import { AnimatedCollapsibleContent } from '@/components/ui/AnimatedCollapsibleContent'
import { entry } from '../entry'

/**
 * Gives the buttons their order, their React keys and, when no text is set, their labels. The
 * const assertion keeps each name as a literal, so that it can be passed as a variant and not just
 * as a string.
 */
const LOOKS = ['default', 'secondary', 'outline', 'ghost', 'destructive', 'link'] as const

function Buttons({
  text,
  size,
  disabled,
}: {
  /**
   * An empty text falls back to the name of the look, so the default view reads 'default',
   * 'secondary' and so on. Any other text is put on all the looks at once.
   */
  text: string
  /**
   * Reaches the text buttons, including the one that is saving, but not the icon button or the key
   * signs.
   */
  size: 'sm' | 'default' | 'lg'
  disabled: boolean
}) {
  // The saving button is disabled whatever the control says, since it stands for a button whose
  // work is still running. The others follow the disabled prop.
  return (
    <div className="grid grid-cols-3 gap-3">
      {LOOKS.map((variant) => (
        <Button key={variant} variant={variant} size={size} disabled={disabled}>
          <Database />
          {text || variant}
        </Button>
      ))}
      <Button size={size} disabled>
        <Spinner /> Saving…
      </Button>
      <IconButton icon={Plus} label="Add" disabled={disabled} />
      <KbdGroup>
        <Kbd>Ctrl</Kbd>
        <Kbd>K</Kbd>
      </KbdGroup>
    </div>
  )
}

function Fields({ disabled, isInvalid }: { disabled: boolean; isInvalid: boolean }) {
  // Spread into the input and the text area, which thus share both flags. The select and the
  // switches are given disabled separately and do not receive the invalid mark.
  const field = { disabled, 'aria-invalid': isInvalid }
  // The fields start from default values and then keep their own state, so what is typed survives
  // a change of the controls. The label finds its input through the id 'host', which has to be
  // unique on the page for that to work.
  return (
    <div className="flex w-72 flex-col gap-3">
      <Label htmlFor="host">Host</Label>
      <Input id="host" placeholder="warehouse.example.com" {...field} />
      <Textarea aria-label="Notes" defaultValue={'Two lines\nof text'} {...field} />
      <Select defaultValue="eu" disabled={disabled}>
        <SelectTrigger aria-label="Region">
          <SelectValue />
        </SelectTrigger>
        <SelectContent>
          <SelectItem value="eu">Europe</SelectItem>
          <SelectItem value="us">United States</SelectItem>
        </SelectContent>
      </Select>
      <div className="flex gap-3">
        <Switch aria-label="Off" disabled={disabled} />
        <Switch aria-label="On" defaultChecked disabled={disabled} />
      </div>
    </div>
  )
}

/**
 * A count of 20 draws 'Row 1' to 'Row 20', while zero or a negative count draws an empty box. The
 * index is enough as a key because rows are only added or removed at the end and never change
 * places.
 */
function ScrollAreaDemo({ count }: { count: number }) {
  return (
    <ScrollArea type="always" className="h-40 w-48 rounded-lg shadow-minimal">
      {Array.from({ length: Math.max(0, count) }, (_, i) => (
        <p key={i} className="truncate px-3 py-1 text-sm">
          Row {i + 1} of a list that is longer than its box
        </p>
      ))}
    </ScrollArea>
  )
}

/**
 * The button's aria-expanded and the content read the same state, so what is announced and what is
 * seen agree. The outer box has a fixed height, which keeps the surroundings still while the
 * content opens and shuts.
 */
function CollapsibleDemo() {
  const [isOpen, setOpen] = useState(true)
  return (
    <div className="h-40 w-64 text-sm">
      <Button variant="outline" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        Details
      </Button>
      <AnimatedCollapsibleContent isOpen={isOpen}>
        <p className="mt-2 rounded-md p-3 shadow-minimal">What went wrong, in all its length.</p>
      </AnimatedCollapsibleContent>
    </div>
  )
}

export const controlComponents = [
  entry({
    id: 'button',
    name: 'Button',
    category: 'Controls',
    description: 'All looks of a button, and the signs of keys',
    component: Buttons,
    props: [
      { name: 'text', control: { type: 'string', placeholder: 'The name of the look' }, defaultValue: '' },
      { name: 'disabled', control: { type: 'boolean' }, defaultValue: false },
    ],
    variants: [
      { name: 'Small', props: { size: 'sm' } },
      { name: 'Large', props: { size: 'lg' } },
    ],
    // There is no control for the size, so the middle one comes from here and the variants give
    // 'sm' and 'lg'. The const assertion keeps 'default' from being widened to a string, which the
    // size prop would not accept.
    mockData: () => ({ size: 'default' as const }),
  }),
  entry({
    id: 'fields',
    name: 'Fields',
    category: 'Controls',
    description: 'What a form is made of',
    component: Fields,
    props: [
      { name: 'disabled', control: { type: 'boolean' }, defaultValue: false },
      { name: 'isInvalid', control: { type: 'boolean' }, defaultValue: false },
    ],
  }),
  entry({
    id: 'scroll-area',
    name: 'ScrollArea',
    category: 'Controls',
    description: 'A box whose content scrolls under thin bars',
    component: ScrollAreaDemo,
    props: [{ name: 'count', control: { type: 'number', min: 0 }, defaultValue: 20 }],
  }),
  entry({
    id: 'animated-collapsible-content',
    name: 'AnimatedCollapsibleContent',
    category: 'Controls',
    description: 'Glides open and shut',
    component: CollapsibleDemo,
  }),
]
