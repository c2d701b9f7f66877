/*
 * Lays out the floating controls in one grid, most of them held open so that their look can be
 * checked without clicking. The menus, the filterable list and the popover get a fixed open prop,
 * so asking them to close changes nothing; the select and the scroll area keep their own state.
 * The list of sources can really be toggled, through state held here. Two lasting toasts are
 * raised after mounting, and the address decides whether the dialog is shown on top.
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
import { FilterableSelectPopover } from '@lumet/ui/controls/FilterableSelectPopover'
import { Input } from '@lumet/ui/controls/Input'
import {
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
} from '@lumet/ui/controls/DropdownMenu'
import { Popover, PopoverContent, PopoverTrigger } from '@lumet/ui/controls/Popover'
import { ScrollArea } from '@lumet/ui/controls/ScrollArea'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@lumet/ui/controls/Select'
import {
  DropdownMenu,
  DropdownMenuShortcut,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
  StyledDropdownMenuSeparator,
  StyledDropdownMenuSubTrigger,
  DropdownMenuSub,
} from '@lumet/ui/controls/StyledDropdown'
import { Toaster } from '@lumet/ui/controls/Toaster'
import { Archive, Check, Database, Pencil, Tag, Trash2 } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { toast } from 'sonner'

/**
 * Labels double as keys in the popover below, so they have to be unique. The last one is longer
 * than the popover is meant to fit and shows the truncation.
 */
const SOURCES = [
  'Sales warehouse',
  'Web events',
  'Billing',
  'A source with quite a long name that must be cut',
]

/** Add `&dialog` to the address to see the dialog. */
export default function Floating() {
  // The popover has no trigger of its own and is placed by this button. The ref is null during the
  // first render and is filled when React commits the button.
  const anchor = useRef<HTMLButtonElement>(null)
  // Holds the labels of the chosen sources. Toggling 'Web events' appends it and gives ['Billing',
  // 'Web events']; toggling 'Billing' after that filters it out and leaves ['Web events'].
  const [selected, setSelected] = useState(['Billing'])
  // React runs the effects of children before those of their parent, so the Toaster below is
  // already mounted when these toasts are raised. The empty dependency list keeps a toggle in the
  // list, which renders this component again, from raising them a second time.
  useEffect(() => {
    // An infinite duration keeps the toast on screen instead of letting it time out, so it can be
    // looked at for as long as needed.
    toast('Link copied', { duration: Infinity })
    // The fuller form, with a description and an action. Retry has an empty handler, so it starts
    // nothing.
    toast.error('The server cannot be reached', {
      duration: Infinity,
      description: 'Check your connection, then try again.',
      action: { label: 'Retry', onClick: () => {} },
    })
  }, [])

  // The wide vertical gap of the grid leaves room for the open content, which floats and takes up
  // no space in its cell. Both menus are non-modal, since an open modal menu would block the
  // pointer for the rest of the page. The dialog is tested with a plain substring search, so any
  // query that contains 'dialog' opens it; it has no change handler, so its buttons do not close
  // it and the address has to be changed instead.
  return (
    <main className="grid grid-cols-[repeat(auto-fill,17rem)] gap-x-6 gap-y-72 p-8">
      <DropdownMenu open modal={false}>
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

      <DropdownMenu open modal={false}>
        <DropdownMenuTrigger asChild>
          <Button variant="ghost">Plain menu</Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start">
          <DropdownMenuLabel inset>Show</DropdownMenuLabel>
          <DropdownMenuCheckboxItem checked>Tables</DropdownMenuCheckboxItem>
          <DropdownMenuCheckboxItem>Views</DropdownMenuCheckboxItem>
          <DropdownMenuRadioGroup value="name">
            <DropdownMenuRadioItem value="name">By name</DropdownMenuRadioItem>
            <DropdownMenuRadioItem value="size">By size</DropdownMenuRadioItem>
          </DropdownMenuRadioGroup>
          <DropdownMenuItem inset variant="destructive">
            Reset
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>

      <div>
        <Button ref={anchor} variant="secondary">
          Sources
        </Button>
        <FilterableSelectPopover
          open
          onOpenChange={() => {}}
          anchorRef={anchor}
          items={SOURCES}
          getKey={(item) => item}
          getLabel={(item) => item}
          isSelected={(item) => selected.includes(item)}
          onToggle={(item) =>
            setSelected((old) => (old.includes(item) ? old.filter((each) => each !== item) : [...old, item]))
          }
          filterPlaceholder="Search sources…"
          emptyState="No sources configured."
          noResultsState="No matching sources."
          renderItem={(item, state) => (
            <div className="flex items-center gap-2">
              <Database className="size-4 shrink-0 text-muted-foreground" />
              <span className="flex-1 truncate">{item}</span>
              <Check className={state.selected ? 'size-3.5' : 'invisible size-3.5'} />
            </div>
          )}
        />
      </div>

      <Popover open>
        <PopoverTrigger asChild>
          <Button variant="outline">Popover</Button>
        </PopoverTrigger>
        <PopoverContent align="start" className="w-64">
          <p className="mb-2 font-medium">Rename</p>
          <Input defaultValue="Monthly revenue" />
        </PopoverContent>
      </Popover>

      <Select defaultValue="eu">
        <SelectTrigger className="w-48 self-start" aria-label="Region">
          <SelectValue />
        </SelectTrigger>
        <SelectContent>
          <SelectItem value="eu">Europe</SelectItem>
          <SelectItem value="us">United States</SelectItem>
        </SelectContent>
      </Select>

      <ScrollArea type="always" className="h-32 w-48 rounded-lg shadow-minimal">
        {Array.from({ length: 20 }, (_, i) => (
          <p key={i} className="truncate px-3 py-1 text-sm">
            Row {i + 1} of a list that is longer than its box
          </p>
        ))}
      </ScrollArea>

      <Dialog open={window.location.search.includes('dialog')}>
        <DialogContent>
          <DialogHeader>
            <DialogTitle>Delete session?</DialogTitle>
            <DialogDescription>“Monthly revenue” and its files will be gone for good.</DialogDescription>
          </DialogHeader>
          <DialogFooter>
            <Button variant="outline">Cancel</Button>
            <Button variant="destructive">Delete</Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
      <Toaster />
    </main>
  )
}
