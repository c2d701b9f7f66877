/*
 * Offers cut, copy, paste and select all at the pointer, as far as they fit what was
 * right-clicked. A listener on the document asks `findText` what lies there and keeps the answer
 * with the position in `place`, which opens the menu. Choosing an entry only stores its command.
 * It is called when the menu closes, after the field has the focus again.
 */
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
} from '@lumet/ui/controls/StyledDropdown'
import { ClipboardPaste, Copy, Scissors, TextSelect } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'

interface TextPlace {
  x: number
  y: number
  /** Without one, the text can only be read. */
  field?: HTMLElement
  /**
   * Enables cut and copy. Paste and select all work without a mark.
   */
  isMarked: boolean
}

/** What a right-click on marked text or in a text field offers, where nothing else has a menu. */
export function TextMenu() {
  const { t } = useTranslation()
  // Undefined while the menu is closed.
  const [place, setPlace] = useState<TextPlace>()
  useEffect(() => {
    const onContextMenu = (event: MouseEvent) => {
      const found = event.defaultPrevented ? undefined : findText(event)
      if (!found) return
      event.preventDefault()
      setPlace({ x: event.clientX, y: event.clientY, ...found })
    }
    document.addEventListener('contextmenu', onContextMenu)
    return () => document.removeEventListener('contextmenu', onContextMenu)
  }, [])
  // The field has to have the focus again when the command comes.
  const chosen = useRef<() => Promise<void>>(undefined)
  if (!place) return null
  const { x, y, field, isMarked } = place
  const { menuCut, menuCopy, menuPaste, menuSelectAll } = window.desktopApi
  // Returns the handler for an entry, which notes the command and leaves the call to the closing
  // of the menu.
  const choose = (command: () => Promise<void>) => () => void (chosen.current = command)
  return (
    <DropdownMenu open onOpenChange={() => setPlace(undefined)}>
      <DropdownMenuTrigger asChild>
        <span className="fixed size-0" style={{ left: x, top: y }} />
      </DropdownMenuTrigger>
      <StyledDropdownMenuContent
        align="start"
        sideOffset={0}
        onCloseAutoFocus={(event) => {
          // The order matters: first keep the menu from placing the focus itself, then focus the
          // field, then call the command. Clearing it last means that closing the menu next time
          // without a choice does nothing.
          event.preventDefault()
          field?.focus()
          void chosen.current?.()
          chosen.current = undefined
        }}
      >
        {field && (
          <StyledDropdownMenuItem disabled={!isMarked} onSelect={choose(menuCut)}>
            <Scissors />
            {t('menu.cut')}
          </StyledDropdownMenuItem>
        )}
        <StyledDropdownMenuItem disabled={!isMarked} onSelect={choose(menuCopy)}>
          <Copy />
          {t('common.copy')}
        </StyledDropdownMenuItem>
        {field && (
          <>
            <StyledDropdownMenuItem onSelect={choose(menuPaste)}>
              <ClipboardPaste />
              {t('menu.paste')}
            </StyledDropdownMenuItem>
            <StyledDropdownMenuItem onSelect={choose(menuSelectAll)}>
              <TextSelect />
              {t('menu.selectAll')}
            </StyledDropdownMenuItem>
          </>
        )}
      </StyledDropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * Undefined leaves the event alone, so the browser's own menu can appear.
 */
function findText({ target }: MouseEvent): Pick<TextPlace, 'field' | 'isMarked'> | undefined {
  const selection = getSelection()
  const isMarked = selection !== null && !selection.isCollapsed
  if (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) {
    // The browser's own menu corrects words, for those who had them checked.
    if (target.getAttribute('spellcheck') === 'true') return undefined
    // A field's mark isn't part of the page's selection, so its own ends are compared: a caret at
    // 3 gives 3 and 3, hence nothing marked.
    return { field: target, isMarked: target.selectionStart !== target.selectionEnd }
  }
  if (target instanceof HTMLElement && target.isContentEditable) {
    // The target may be an element deep inside the editor, while the focus belongs to the one that
    // carries the attribute.
    const field = target.closest<HTMLElement>('[contenteditable]')!
    return field.getAttribute('spellcheck') === 'true' ? undefined : { field, isMarked }
  }
  return isMarked && selection.containsNode(target as Node, true) ? { isMarked } : undefined
}
