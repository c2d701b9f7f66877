/*
 * Demonstrates two resize handles and the overlay animation in small frames of a fixed size. The
 * panel demo keeps its sizes in a hook, the horizontal one in plain state that grows by the
 * distances the handle reports, and the overlay demo drives two animations from one flag.
 */
import { Button } from '@lumet/ui/controls/Button'
import { AnimatePresence, motion } from 'motion/react'
import { useState } from 'react'
import { Group, Panel } from 'react-resizable-panels'
import { GradientResizeHandle } from '@/playground/parts/ui/GradientResizeHandle'
import { HorizontalResizeHandle } from '@/playground/parts/ui/HorizontalResizeHandle'
import { useResizablePanels } from '@/playground/hooks/use-resizable-panels'
import {
  overlayTransitionIn,
  overlayTransitionOut,
  scaleBackValues,
} from '@/playground/lib/overlay-transitions'
import { log } from '../../mock-log'
import { entry } from '../entry'

const FRAME = 'h-80 w-140 overflow-hidden rounded-lg bg-background text-sm shadow-thin'

function PanelsDemo({ headerHeight }: { headerHeight: number }) {
  // The sizes are percentages in the order list, page. The starting pair, 35 and 65, adds up to
  // 100.
  const { layout, onLayoutChange } = useResizablePanels('playground', [35, 65])
  // Keeps the layout of the first render, as the setter is left out on purpose of use: `layout`
  // changes during a drag, while a default should stay the same. The keys must equal the ids of
  // the panels, by which the group names its sizes. `onLayoutChange` below turns such an object
  // back into the pair that the hook takes, and the headers show the current values.
  const [start] = useState({ list: layout[0]!, page: layout[1]! })
  const header = (text: string) => (
    <header className="flex items-center border-b border-border px-3" style={{ height: headerHeight }}>
      {text}
    </header>
  )
  return (
    <div className={FRAME}>
      <Group defaultLayout={start} onLayoutChange={({ list, page }) => onLayoutChange([list!, page!])}>
        <Panel id="list" minSize="20%">
          {header(`${Math.round(layout[0]!)} %`)}
        </Panel>
        <GradientResizeHandle headerHeight={headerHeight} />
        <Panel id="page" minSize="20%">
          {header(`${Math.round(layout[1]!)} %`)}
        </Panel>
      </Group>
    </div>
  )
}

function HorizontalDemo() {
  // The handle reports differences, not positions, so the updater adds to the current value. From
  // 120, steps of 5 and 3 give 128 even if both arrive before a render; adding to the captured
  // `height` would then give 123.
  const [height, setHeight] = useState(120)
  return (
    <div className={`${FRAME} flex flex-col`}>
      <div className="shrink-0 p-3" style={{ height }}>
        {height} px
      </div>
      <HorizontalResizeHandle
        onResize={(delta) => setHeight((current) => current + delta)}
        onResizeEnd={() => log('onResizeEnd')}
      />
    </div>
  )
}

function OverlayDemo() {
  const [isOpen, setOpen] = useState(false)
  // The window and the overlay take the same transition in each direction, so they move together.
  // The closed state names its values explicitly to give the window a target to return to.
  // `AnimatePresence` keeps the overlay mounted until its exit animation has ended; without it the
  // condition would remove the element at once and the fade-out would never be seen.
  return (
    <div className={`${FRAME} relative bg-foreground/20`}>
      <motion.div
        className="grid h-full place-items-center bg-background"
        animate={isOpen ? scaleBackValues : { scale: 1, y: 0, borderRadius: 0 }}
        transition={isOpen ? overlayTransitionIn : overlayTransitionOut}
      >
        <Button onClick={() => setOpen(true)}>Open</Button>
      </motion.div>
      <AnimatePresence>
        {isOpen && (
          <motion.div
            className="absolute inset-0 grid place-items-center bg-background/80"
            initial={{ opacity: 0 }}
            animate={{ opacity: 1, transition: overlayTransitionIn }}
            exit={{ opacity: 0, transition: overlayTransitionOut }}
          >
            <Button onClick={() => setOpen(false)}>Close</Button>
          </motion.div>
        )}
      </AnimatePresence>
    </div>
  )
}

export const resizingComponents = [
  entry({
    id: 'gradient-resize-handle',
    name: 'GradientResizeHandle',
    category: 'Controls',
    description: 'Moves the border of two panels, whose sizes are remembered',
    component: PanelsDemo,
    props: [{ name: 'headerHeight', control: { type: 'number', min: 0, max: 100 }, defaultValue: 50 }],
  }),
  entry({
    id: 'horizontal-resize-handle',
    name: 'HorizontalResizeHandle',
    category: 'Controls',
    description: 'Moves the border of two areas, one above the other',
    component: HorizontalDemo,
  }),
  entry({
    id: 'overlay-transitions',
    name: 'Overlay transitions',
    category: 'Controls',
    description: 'The window steps back while an overlay comes',
    component: OverlayDemo,
  }),
]
