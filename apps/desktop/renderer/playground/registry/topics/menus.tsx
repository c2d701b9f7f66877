/*
 * Shows menus, a popover, a dialog and a source picker in the playground, each through a small
 * demo component that supplies the trigger and the contents. The demos hold what state they need
 * themselves, so they work without the rest of the app, and choices made in them change nothing
 * beyond the preview or the mock log. Both dropdown demos can start open through a prop that
 * counts at mount, so their entries use it as a key. The dialog and the source picker are
 * controlled instead: the demo owns the open flag and the control reports changes back to it.
 */
import { Button } from '@lumet/ui/controls/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@lumet/ui/controls/Dialog'
import {
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
} from '@lumet/ui/controls/DropdownMenu'
import { Input } from '@lumet/ui/controls/Input'
import { Popover, PopoverContent, PopoverTrigger } from '@lumet/ui/controls/Popover'
import {
  ContextMenu,
  ContextMenuTrigger,
  StyledContextMenuContent,
  StyledContextMenuItem,
  StyledContextMenuSeparator,
  StyledContextMenuSub,
  StyledContextMenuSubContent,
  StyledContextMenuSubTrigger,
} from '@lumet/ui/controls/StyledContextMenu'
import {
  DropdownMenu,
  DropdownMenuShortcut,
  DropdownMenuSub,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
  StyledDropdownMenuSeparator,
  StyledDropdownMenuSubContent,
  StyledDropdownMenuSubTrigger,
} from '@lumet/ui/controls/StyledDropdown'
import { Archive, Pencil, Tag, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { SourceSelectorPopover } from '@/playground/parts/sources/SourceSelectorPopover'
import { log } from '../../mock-log'
import { mockSources } from '../../mock-records'
import { entry } from '../entry'

/**
 * Shared by both dropdown demos. The value is a starting state and not a live switch: after mount,
 * the menu opens and closes by itself.
 */
interface DropdownDemoProps {
  defaultOpen: boolean
}

/**
 * Non-modal, so that a menu which starts open isn't set up to block the playground around it. The
 * items have no handlers, which makes this a preview of looks: icons, a shortcut text, a submenu,
 * a disabled item and a destructive one.
 */
function StyledMenuDemo({ defaultOpen }: DropdownDemoProps) {
  return (
    <DropdownMenu defaultOpen={defaultOpen} modal={false}>
      <DropdownMenuTrigger asChild>
        <Button variant="outline">Styled menu</Button>
      </DropdownMenuTrigger>
      <StyledDropdownMenuContent align="start" minWidth="min-w-48">
        <StyledDropdownMenuItem>
          <Pencil /> Rename
          <DropdownMenuShortcut>F2</DropdownMenuShortcut>
        </StyledDropdownMenuItem>
        <DropdownMenuSub>
          <StyledDropdownMenuSubTrigger>
            <Tag /> Labels
          </StyledDropdownMenuSubTrigger>
          <StyledDropdownMenuSubContent>
            <StyledDropdownMenuItem>Bug</StyledDropdownMenuItem>
          </StyledDropdownMenuSubContent>
        </DropdownMenuSub>
        <StyledDropdownMenuItem disabled>
          <Archive /> Archive
        </StyledDropdownMenuItem>
        <StyledDropdownMenuSeparator />
        <StyledDropdownMenuItem variant="destructive">
          <Trash2 /> Delete
        </StyledDropdownMenuItem>
      </StyledDropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * Both choices are controlled from here, outside the menu's content, so they outlast closing and
 * reopening the menu. A new key from the entry mounts the demo again and puts them back to "name"
 * and checked.
 */
function PlainMenuDemo({ defaultOpen }: DropdownDemoProps) {
  // Must equal the value of one of the radio items, "name" or "size", or none of them shows as
  // chosen.
  const [order, setOrder] = useState('name')
  const [hasTables, setTables] = useState(true)
  return (
    <DropdownMenu defaultOpen={defaultOpen} modal={false}>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost">Plain menu</Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start">
        <DropdownMenuLabel inset>Show</DropdownMenuLabel>
        <DropdownMenuCheckboxItem checked={hasTables} onCheckedChange={setTables}>
          Tables
        </DropdownMenuCheckboxItem>
        <DropdownMenuRadioGroup value={order} onValueChange={setOrder}>
          <DropdownMenuRadioItem value="name">By name</DropdownMenuRadioItem>
          <DropdownMenuRadioItem value="size">By size</DropdownMenuRadioItem>
        </DropdownMenuRadioGroup>
        <DropdownMenuItem inset variant="destructive">
          Reset
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * The text fills the area to right-click and plays no part in the menu. Each item that acts writes
 * its own word to the mock log, so the log tells which one ran, including Archive inside the
 * submenu.
 */
function ContextMenuDemo({ text }: { text: string }) {
  return (
    <ContextMenu>
      <ContextMenuTrigger className="grid h-64 w-80 place-items-center rounded-lg text-sm shadow-thin">
        {text}
      </ContextMenuTrigger>
      <StyledContextMenuContent>
        <StyledContextMenuItem onClick={() => log('rename')} shortcut="F2">
          <Pencil /> Rename
        </StyledContextMenuItem>
        <StyledContextMenuSub>
          <StyledContextMenuSubTrigger>
            <Tag /> Labels
          </StyledContextMenuSubTrigger>
          <StyledContextMenuSubContent>
            <StyledContextMenuItem onClick={() => log('archive')} shortcut="a">
              <Archive /> Archive
            </StyledContextMenuItem>
          </StyledContextMenuSubContent>
        </StyledContextMenuSub>
        <StyledContextMenuSeparator />
        <StyledContextMenuItem variant="destructive" onClick={() => log('delete')} shortcut="d">
          <Trash2 /> Delete
        </StyledContextMenuItem>
      </StyledContextMenuContent>
    </ContextMenu>
  )
}

/**
 * Keeps no state: the popover handles its own opening, and the input starts from defaultValue and
 * then holds what is typed. Nothing reads the name back.
 */
function PopoverDemo() {
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button variant="outline">Popover</Button>
      </PopoverTrigger>
      <PopoverContent align="start" className="w-64">
        <p className="mb-2 font-medium">Rename</p>
        <Input aria-label="Name" defaultValue="Monthly revenue" />
      </PopoverContent>
    </Popover>
  )
}

/**
 * The opening button is an ordinary one that sets the flag itself, while onOpenChange lets the
 * dialog report when it wants to close. Title and text are read on each render, so edits in the
 * controls show up without a new mount.
 */
function DialogDemo({ title, text }: { title: string; text: string }) {
  const [isOpen, setOpen] = useState(false)
  // Shared by Cancel and Delete: both just close the dialog, and nothing is deleted.
  const close = () => setOpen(false)
  return (
    <Dialog open={isOpen} onOpenChange={setOpen}>
      <Button variant="destructive" onClick={() => setOpen(true)}>
        Delete…
      </Button>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription>{text}</DialogDescription>
        </DialogHeader>
        <DialogFooter>
          <Button variant="outline" onClick={close}>
            Cancel
          </Button>
          <Button variant="destructive" onClick={close}>
            Delete
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * The popover is a sibling of its button and not a wrapper around it, so it needs the ref to know
 * where to stand. The button and onOpenChange write the same flag, which keeps the two in step.
 */
function SourceSelectorDemo() {
  const anchor = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  // Holds slugs, not source objects, in the order in which they were chosen.
  const [selected, setSelected] = useState(['linear-api'])
  // Builds a new array each time, so React sees the change. From ["linear-api"], toggling "x"
  // gives ["linear-api", "x"]; toggling "linear-api" then leaves ["x"], and once more puts it back
  // at the end.
  const toggle = (slug: string) =>
    setSelected(selected.includes(slug) ? selected.filter((each) => each !== slug) : [...selected, slug])
  return (
    <>
      <Button ref={anchor} variant="secondary" onClick={() => setOpen(!isOpen)}>
        Sources
      </Button>
      <SourceSelectorPopover
        open={isOpen}
        onOpenChange={setOpen}
        anchorRef={anchor}
        sources={mockSources}
        selectedSlugs={selected}
        onToggleSlug={toggle}
      />
    </>
  )
}

/**
 * Where an entry lists props, their names have to match the parameters of its demo: text for the
 * context menu, title and text for the dialog.
 */
export const menuComponents = [
  entry({
    id: 'styled-dropdown-menu',
    name: 'StyledDropdownMenu',
    category: 'Controls',
    description: 'A menu with icons, keys and a menu of its own',
    // The template string is there because a React key can't be typed as a boolean. Going to the
    // Open variant changes the key to "true", which mounts a new menu that reads defaultOpen
    // afresh.
    component: (props: DropdownDemoProps) => <StyledMenuDemo key={`${props.defaultOpen}`} {...props} />,
    variants: [{ name: 'Open', props: { defaultOpen: true } }],
  }),
  entry({
    id: 'dropdown-menu',
    name: 'DropdownMenu',
    category: 'Controls',
    description: 'A menu with choices that stay',
    // Keyed like the styled menu; here the new mount also discards the chosen order and the
    // checkbox state.
    component: (props: DropdownDemoProps) => <PlainMenuDemo key={`${props.defaultOpen}`} {...props} />,
    variants: [{ name: 'Open', props: { defaultOpen: true } }],
  }),
  entry({
    id: 'context-menu',
    name: 'ContextMenu',
    category: 'Controls',
    description: 'The menu of the other mouse button',
    component: ContextMenuDemo,
    props: [{ name: 'text', control: { type: 'string' }, defaultValue: 'Right-click here' }],
  }),
  entry({
    id: 'popover',
    name: 'Popover',
    category: 'Controls',
    description: 'A small box beside what opened it',
    component: PopoverDemo,
  }),
  entry({
    id: 'dialog',
    name: 'Dialog',
    category: 'Controls',
    description: 'Asks before anything else goes on',
    component: DialogDemo,
    props: [
      { name: 'title', control: { type: 'string' }, defaultValue: 'Delete session?' },
      {
        name: 'text',
        control: { type: 'textarea' },
        defaultValue: '“Monthly revenue” and its files will be gone for good.',
      },
    ],
  }),
  entry({
    id: 'source-selector-popover',
    name: 'SourceSelectorPopover',
    category: 'Controls',
    description: 'A list to search, in which several can be chosen',
    component: SourceSelectorDemo,
  }),
]
