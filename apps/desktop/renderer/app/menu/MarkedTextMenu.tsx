/*
 * Opens a menu with Copy at the pointer when a right-click hits marked text outside a text field.
 * One listener on the document decides this and sets `place`. While `place` is set, an open menu
 * hangs on an empty element at that point, and closing it clears `place` again.
 */
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
} from '@lumet/ui/controls/StyledDropdown'
import { Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'

/** What a right-click on marked text offers, where nothing else has a menu. */
export function MarkedTextMenu() {
  const { t } = useTranslation()
  const [place, setPlace] = useState<{ x: number; y: number }>()
  useEffect(() => {
    const onContextMenu = (event: MouseEvent) => {
      const selection = getSelection()
      // `true` also accepts a node that is marked in part, as a paragraph is with one marked word.
      const isOnMarked =
        selection && !selection.isCollapsed && selection.containsNode(event.target as Node, true)
      if (event.defaultPrevented || !isOnMarked || isTextField(event.target)) return
      event.preventDefault()
      setPlace({ x: event.clientX, y: event.clientY })
    }
    document.addEventListener('contextmenu', onContextMenu)
    return () => document.removeEventListener('contextmenu', onContextMenu)
  }, [])
  if (!place) return null
  // The focus stays put on closing, so that the mark to be copied isn't disturbed.
  return (
    <DropdownMenu open onOpenChange={() => setPlace(undefined)}>
      <DropdownMenuTrigger asChild>
        <span className="fixed size-0" style={{ left: place.x, top: place.y }} />
      </DropdownMenuTrigger>
      <StyledDropdownMenuContent
        align="start"
        sideOffset={0}
        onCloseAutoFocus={(event) => event.preventDefault()}
      >
        <StyledDropdownMenuItem onSelect={() => void window.desktopApi.menuCopy()}>
          <Copy />
          {t('common.copy')}
        </StyledDropdownMenuItem>
      </StyledDropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * `isContentEditable` is also true for elements within an editable one.
 */
const isTextField = (target: EventTarget | null) =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
