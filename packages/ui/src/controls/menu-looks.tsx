import { Children, type ReactNode } from 'react'

// What both kinds of menu, and select lists, share. Texts stay on one line and get cut, never their panel.

export const PANEL =
  'z-dropdown popover-styled float-motion min-w-[8rem] max-w-[calc(100vw-24px)] p-1 text-sm outline-none'

export const SCROLLING_PANEL =
  'max-h-[max(var(--radix-popper-available-height),40vh)] overflow-x-hidden overflow-y-auto'

const ROW =
  'relative flex cursor-default items-center rounded-sm outline-none select-none data-[disabled]:pointer-events-none data-[disabled]:opacity-50 [&_svg]:pointer-events-none [&_svg]:shrink-0'

export const ITEM = `${ROW} gap-2 px-2 py-1.5 data-[inset]:pl-7.5 data-[highlighted]:bg-foreground/7 active:bg-foreground/11 data-[state=open]:bg-foreground/7 [&_svg:not([class*=size-])]:size-4 [&_svg:not([class*=text-])]:text-muted-foreground`

/** A row whose leading edge holds a check mark or a dot. */
export const MARKED_ITEM = `${ITEM} pl-7.5`
export const MARK = 'absolute left-2 flex size-4 items-center justify-center'

export const DESTRUCTIVE =
  'data-[variant=destructive]:text-destructive-text data-[variant=destructive]:[&_svg]:text-destructive-text! data-[variant=destructive]:data-[highlighted]:bg-destructive/10'

export const LABEL = 'px-2 py-1.5 text-sm font-medium data-[inset]:pl-7.5'

export const STYLED_PANEL = 'flex w-fit flex-col gap-0.5 text-sm whitespace-nowrap'
export const STYLED_ITEM =
  'gap-3 rounded-md pr-3 [&_svg:not([class*=size-])]:size-3.5 data-[highlighted]:bg-foreground/7'

export interface ItemLook {
  inset?: boolean
  variant?: 'default' | 'destructive'
}

/** A text that stands beside an icon can only be cut with an ellipsis in an element of its own. */
export function withCutTexts(children: ReactNode): ReactNode {
  return Children.map(children, (child) => {
    if (typeof child !== 'string' && typeof child !== 'number') return child
    // The space between an icon and its text would take a place of its own.
    return String(child).trim() && <span className="min-w-0 truncate">{child}</span>
  })
}
