import { Tooltip as Primitive } from 'radix-ui'
import {
  cloneElement,
  createContext,
  use,
  useEffect,
  useImperativeHandle,
  useMemo,
  useState,
  type ComponentProps,
  type FocusEvent,
  type PointerEvent,
  type ReactElement,
  type ReactNode,
  type Ref,
} from 'react'
import { cn } from '../lib/cn'
import { useStableCallbacks } from '../lib/use-stable-callbacks'
import { useLayerStyle } from './floating-layer'

/** Stands once around a page: after one tooltip the next shows at once. */
export function TooltipProvider({
  delayDuration = 400,
  ...props
}: ComponentProps<typeof Primitive.Provider>) {
  return <Primitive.Provider delayDuration={delayDuration} skipDelayDuration={300} {...props} />
}

/** The control that the pointer or the focus came to, and the event by which it came, until that is answered. */
interface Awake {
  control: Element
  arrival: PointerEvent | FocusEvent | null
  /** Whoever presses it knows what it does, and the text would lie over what the press has opened. */
  isPressed: boolean
}

interface TooltipState {
  awake: Awake | null
  wake: (control: Element, arrival: PointerEvent | FocusEvent) => void
  press: () => void
  delayDuration?: number
  isDescription: boolean
}

const TooltipContext = createContext<TooltipState | null>(null)

export interface TooltipProps {
  /** Until it opens, in milliseconds. */
  delayDuration?: number
  /** Without it, the text only repeats the control's name, which would be read out twice. */
  isDescription?: boolean
  children: ReactNode
}

/** Pages are full of controls with a tooltip. So there is nothing of it before the pointer or the focus is there. */
export function Tooltip({ delayDuration, isDescription = true, children }: TooltipProps) {
  const [awake, setAwake] = useState<Awake | null>(null)
  const state = useMemo(
    () => ({
      awake,
      wake: (control: Element, arrival: PointerEvent | FocusEvent) =>
        setAwake((last) => (last?.control === control ? last : { control, arrival, isPressed: false })),
      press: () =>
        setAwake((last) => {
          if (last) last.isPressed = true
          return last
        }),
      delayDuration,
      isDescription,
    }),
    [awake, delayDuration, isDescription],
  )
  return <TooltipContext value={state}>{children}</TooltipContext>
}

type Arrivals = Pick<ComponentProps<'button'>, 'onPointerEnter' | 'onPointerDown' | 'onFocus'>

/** Marks its child as the control that the tooltip is about. */
export function TooltipTrigger({ children }: { children: ReactElement }) {
  const { wake, press } = use(TooltipContext)!
  const control = children as ReactElement<Arrivals>
  const { onPointerEnter, onPointerDown, onFocus } = control.props
  return cloneElement(control, {
    onPointerEnter: (event) => {
      onPointerEnter?.(event)
      wake(event.currentTarget, event)
    },
    // On a busy machine the press comes before anything listens for it below.
    onPointerDown: (event) => {
      onPointerDown?.(event)
      press()
    },
    onFocus: (event) => {
      onFocus?.(event)
      wake(event.currentTarget, event)
    },
  })
}

export function TooltipContent({
  sideOffset = 6,
  className,
  style,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  const { awake, delayDuration, isDescription } = use(TooltipContext)!
  const layer = useLayerStyle('tooltip')
  if (!awake) return null
  return (
    <Primitive.Root delayDuration={delayDuration}>
      <Primitive.Trigger asChild>
        <ControlElsewhere awake={awake} isDescribed={isDescription} />
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          data-slot="tooltip-content"
          sideOffset={sideOffset}
          collisionPadding={8}
          className={cn(
            'z-tooltip popover-styled float-motion max-w-72 px-2 py-1 text-xs text-balance select-none data-[state=closed]:animate-fade-out',
            className,
          )}
          style={{ ...layer, ...style }}
          {...props}
        />
      </Primitive.Portal>
    </Primitive.Root>
  )
}

type Handler = 'onPointerMove' | 'onPointerLeave' | 'onPointerDown' | 'onFocus' | 'onBlur' | 'onClick'
interface ControlElsewhereProps extends Partial<Record<Handler, (event: never) => void>> {
  awake: Awake
  isDescribed: boolean
  ref?: Ref<Element>
  'aria-describedby'?: string
}

const EVENTS = {
  pointermove: 'onPointerMove',
  pointerleave: 'onPointerLeave',
  pointerdown: 'onPointerDown',
  focusin: 'onFocus',
  focusout: 'onBlur',
  click: 'onClick',
} as const

/** In the place of the tooltip's trigger: hands on what happens at the control. */
function ControlElsewhere({ awake, isDescribed, ref, ...trigger }: ControlElsewhereProps) {
  const { control } = awake
  useImperativeHandle(ref, () => control, [control])

  const handlers = useStableCallbacks({
    handle: (name: Handler, event: Event | PointerEvent | FocusEvent) => trigger[name]?.(event as never),
  })
  useEffect(() => {
    // Not in the effect itself: developers' React does each twice, and the tooltip forgets the first.
    const frame = requestAnimationFrame(() => {
      const { arrival } = awake
      awake.arrival = null
      // It may have gone on meanwhile.
      if (arrival?.type === 'focus' && control.contains(document.activeElement)) {
        handlers.handle('onFocus', arrival)
      } else if (arrival && !awake.isPressed && control.matches(':hover'))
        handlers.handle('onPointerMove', arrival)
    })
    return () => cancelAnimationFrame(frame)
  }, [awake, control, handlers])
  useEffect(() => {
    const undos = Object.entries(EVENTS).map(([type, name]) => {
      const listen = (event: Event) => {
        if (type === 'pointerleave') awake.isPressed = false
        if (type !== 'pointermove' || !awake.isPressed) handlers.handle(name, event)
      }
      control.addEventListener(type, listen)
      return () => control.removeEventListener(type, listen)
    })
    return () => undos.forEach((undo) => undo())
  }, [awake, control, handlers])

  const textId = isDescribed ? trigger['aria-describedby'] : undefined
  useEffect(() => {
    if (!textId) return
    const before = control.getAttribute('aria-describedby')
    control.setAttribute('aria-describedby', [before, textId].filter(Boolean).join(' '))
    return () => {
      if (before) control.setAttribute('aria-describedby', before)
      else control.removeAttribute('aria-describedby')
    }
  }, [control, textId])
  return null
}
