/*
 * Lays out the pet's window: the list of news, a button that folds it, the pet with its resize
 * handle, and a small menu that turns the pet off. Two useScreenDrag handles share the work: one
 * moves the window through usePetPlace, the other changes the pet's size. Either drag closes the
 * menu when it starts. The window itself follows the measured size of the content, so a larger pet
 * or a longer list needs no further call here.
 */
import { normalizePetSize } from '@lumet/shared/config/appearance/pet-size'
import { ChevronDown, ChevronUp } from 'lucide-react'
import { useRef, useState, type MouseEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { usePetCompanion } from '@/hooks/use-pet-companion'
import { OrvanPet } from './OrvanPet'
import { PetNotifications } from './PetNotifications'
import { useScreenDrag } from './use-screen-drag'
import { usePetActivityState, usePetNotifications } from './use-pet-news'
import { usePetPlace, type Corner } from './use-pet-place'

/**
 * The room openMenu leaves for the menu, not a size given to it. In a view 240 wide, a click at x
 * = 200 puts it at min(200, 240 - 100) = 140.
 */
const MENU = { width: 100, height: 44 }

/** Fills the pet's window: news of the sessions above, and the pet in the corner. */
export function DesktopPet({ view, corner }: { view: Window; corner?: Corner }) {
  const { t } = useTranslation()
  const { selectedPet, petSize, setPetSize, setPetEnabled } = usePetCompanion()
  const state = usePetActivityState()
  const news = usePetNotifications()
  // Folding hides the list but leaves its button, which then shows the number of items. It
  // outlasts an empty list, so later news stays folded too.
  const [isCollapsed, setCollapsed] = useState(false)
  // Set only during a resize; undefined means that the stored petSize counts.
  const [sizeWhileDragged, setSizeWhileDragged] = useState<number>()
  const [menu, setMenu] = useState<{ left: number; top: number }>()
  // usePetPlace measures this element to size the window. It is as wide as its content (w-max),
  // not as the window.
  const content = useRef<HTMLDivElement>(null)
  const place = usePetPlace(view, content, corner)
  const size = sizeWhileDragged ?? petSize

  const move = useScreenDrag({
    onStart: () => {
      setMenu(undefined)
      return place.read()
    },
    // x and y count from the start of the drag, not from the last move, so they are added to the
    // corner read then. From (1000, 800), a drag by (-30, 10) leads to (970, 810).
    onMove: (start, x, y) => place.moveTo({ x: start.x + x, y: start.y + y }),
  })
  const resize = useScreenDrag({
    onStart: () => {
      setMenu(undefined)
      return size
    },
    // The axis with the larger movement decides, and y does if both are equal. From 72, a drag by
    // (10, -20) passes 72 - 20 = 52 to normalizePetSize.
    onMove: (start, x, y) =>
      setSizeWhileDragged(normalizePetSize(start + (Math.abs(x) > Math.abs(y) ? x : y))),
    // The size is stored once per drag, not at each move. A press without a move stores the
    // present size again.
    onEnd: () => {
      setPetSize(size)
      setSizeWhileDragged(undefined)
    },
  })
  const openMenu = (event: MouseEvent) => {
    // Keeps the browser's own context menu from opening as well.
    event.preventDefault()
    setMenu({
      left: Math.min(Math.max(8, event.clientX), view.innerWidth - MENU.width),
      top: Math.min(Math.max(8, event.clientY), view.innerHeight - MENU.height),
    })
  }

  return (
    <div
      className="fixed inset-0 flex items-end justify-end overflow-hidden bg-background text-foreground select-none"
      onPointerLeave={() => setMenu(undefined)}
    >
      <div ref={content} className="flex w-max flex-col items-end">
        {news.items.length > 0 && !isCollapsed && <PetNotifications {...news} />}
        <div className="flex items-end">
          {news.items.length > 0 && (
            <button
              type="button"
              aria-label={t('pet.notify.toggle')}
              onClick={() => setCollapsed(!isCollapsed)}
              className="mb-2 flex h-6 items-center gap-0.5 rounded-full bg-foreground/8 px-2 text-xs hover:bg-foreground/12"
            >
              {isCollapsed && news.items.length}
              {isCollapsed ? <ChevronUp className="size-3.5" /> : <ChevronDown className="size-3.5" />}
            </button>
          )}
          <div
            {...move}
            title={selectedPet.displayName}
            onContextMenu={openMenu}
            className="group relative cursor-grab touch-none px-2 py-1 active:cursor-grabbing"
          >
            <OrvanPet spritesheetUrl={selectedPet.spritesheetUrl} state={state} size={size} />
            <button
              type="button"
              {...resize}
              title={t('pet.resize')}
              className="absolute right-0.5 bottom-0.5 size-4 cursor-nwse-resize touch-none rounded-br-md border-r-2 border-b-2 border-foreground/40 opacity-0 group-hover:opacity-100 focus-visible:opacity-100 active:opacity-100"
            />
          </div>
        </div>
      </div>
      {menu && (
        <button
          type="button"
          style={menu}
          onClick={() => setPetEnabled(false)}
          onContextMenu={(event) => event.preventDefault()}
          className="fixed rounded-lg border border-border bg-background px-3 py-1.5 text-sm whitespace-nowrap shadow-modal-small hover:bg-muted"
        >
          {t('pet.menu.close')}
        </button>
      )}
    </div>
  )
}
