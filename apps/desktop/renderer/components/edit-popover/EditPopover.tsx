import { Popover, PopoverContent, PopoverTrigger } from '@lumet/ui/controls/Popover'
import { cn } from '@lumet/ui/lib/cn'
import { GripHorizontal } from 'lucide-react'
import { useRef, useState, type ReactElement } from 'react'
import { createPortal } from 'react-dom'
import { useEscapeInterrupt } from '@/actions/escape-interrupt'
import { useSessionField } from '@/hooks/use-session-field'
import { useStopSession } from '@/hooks/use-stop-session'
import type { EditConfig } from './edit-configs'
import { EditPanel } from './EditPanel'
import { usePointerDrag } from '@/hooks/use-pointer-drag'

export interface EditPopoverProps extends EditConfig {
  /** Opens it; for one that is opened from elsewhere, what it hangs from. */
  trigger: ReactElement
  /** What stands in the field at first. */
  defaultValue?: string
  /** Something new is to be made there. */
  isAddition?: boolean
  /** Adds a way to the file itself, in the editor that the machine opens it with. */
  offersFile?: boolean
  width?: number
  side?: 'top' | 'right' | 'bottom' | 'left'
  align?: 'start' | 'center' | 'end'
  /** Decides alone, if it is given. */
  open?: boolean
  onOpenChange?: (isOpen: boolean) => void
}

/** Lets the user say in words what an agent shall change in a file of the app. */
export function EditPopover({ trigger, open, onOpenChange, ...props }: EditPopoverProps) {
  const [isOpenByItself, setOpenByItself] = useState(false)
  const isOpen = open ?? isOpenByItself
  const setOpen = (next: boolean) => {
    setOpenByItself(next)
    onOpenChange?.(next)
  }
  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger asChild>{trigger}</PopoverTrigger>
      {isOpen && <EditBox {...props} onClose={() => setOpen(false)} />}
    </Popover>
  )
}

type EditBoxProps = Omit<EditPopoverProps, 'trigger' | 'open' | 'onOpenChange'> & { onClose: () => void }

const START_HEIGHT = 480
/** Where there is less room, at first, the field to write in would lie below the window. */
const START_ROOM = 'max(320px, var(--radix-popover-content-available-height))'

/** New at each opening: the last edit is forgotten, and the box is in its place again. */
function EditBox({ width = 400, side = 'bottom', align = 'end', onClose, ...config }: EditBoxProps) {
  const box = useRef<HTMLDivElement>(null)
  const stopSession = useStopSession()
  const [sessionId, setSessionId] = useState<string>()
  const [offset, setOffset] = useState({ x: 0, y: 0 })
  const [size, setSize] = useState({ width, height: START_HEIGHT })
  const isProcessing = useSessionField(sessionId ?? '', 'isProcessing') === true
  const { handleEscapePress } = useEscapeInterrupt()

  const move = usePointerDrag(
    () => {
      const { left, top, width, height } = box.current!.getBoundingClientRect()
      return { offset, left, top, width, height }
    },
    (start, x, y) =>
      setOffset({
        x: start.offset.x + clamp(x, 20 - start.left, innerWidth - 20 - start.left - start.width),
        // Below the panels' headers.
        y: start.offset.y + clamp(y, 50 - start.top, innerHeight - 20 - start.top - start.height),
      }),
  )
  const resize = usePointerDrag(
    () => ({ width: box.current!.offsetWidth, height: box.current!.offsetHeight }),
    (start, x, y) =>
      setSize({ width: Math.max(300, start.width + x), height: Math.max(250, start.height + y) }),
  )

  return (
    <>
      {createPortal(
        <div
          className={cn(
            'pointer-events-none fixed inset-0 z-modal bg-black/5 transition-opacity duration-500 ease-in-out',
            !isProcessing && 'opacity-0',
          )}
        />,
        document.body,
      )}
      <PopoverContent
        ref={box}
        side={side}
        align={align}
        className="flex max-h-none flex-col rounded-2xl bg-background p-0"
        style={{
          ...size,
          maxHeight: size.height === START_HEIGHT ? START_ROOM : undefined,
          // Placed as at first, whatever its size: it grows where the pointer pulls, not away from there.
          marginRight: width - size.width,
          marginBottom: START_HEIGHT - size.height,
          translate: `${offset.x}px ${offset.y}px`,
        }}
        // While the agent works, two presses stop it, and nothing closes the box.
        onEscapeKeyDown={(event) => {
          if (!isProcessing) return
          event.preventDefault()
          if (handleEscapePress()) stopSession(sessionId!)
        }}
        onInteractOutside={(event) => {
          if (isProcessing) event.preventDefault()
        }}
        onPointerDownOutside={() => isProcessing && handleEscapePress()}
      >
        <div
          {...move}
          className="titlebar-no-drag absolute top-0 left-1/2 z-local -translate-x-1/2 cursor-grab touch-none px-4 py-1 text-faint-foreground active:cursor-grabbing"
        >
          <GripHorizontal className="size-4" />
        </div>
        <div className="flex min-h-0 flex-1 flex-col overflow-hidden rounded-[inherit]">
          <EditPanel {...config} sessionId={sessionId} onSessionChange={setSessionId} onClose={onClose} />
        </div>
        <div
          {...resize}
          className="absolute -right-2 -bottom-2 z-local size-6 cursor-nwse-resize touch-none"
        />
      </PopoverContent>
    </>
  )
}

/** The lower bound wins: in a small window the box keeps to its top left corner. */
const clamp = (value: number, low: number, high: number) => Math.max(Math.min(value, high), low)
