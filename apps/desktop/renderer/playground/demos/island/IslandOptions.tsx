/*
 * Draws a side panel that steers an island: buttons to switch or reset the view, a toggle and
 * sliders for the entry motion, and lines that report the back stack and the measured size. It
 * keeps no state of its own. View changes go straight to navigation, while motion changes leave as
 * a whole new object through onMotionChange. Clearing is left to the caller.
 */
import type { IslandActiveViewSize } from '@/playground/parts/island/Island'
import type { IslandNavigation } from '@/playground/parts/island/use-island-navigation'
import { Button } from '@lumet/ui/controls/Button'
import { RotateCw, Trash2 } from 'lucide-react'
import { ISLAND_VIEWS, type IslandMotion, type IslandViewId } from './island-views'

interface IslandOptionsProps {
  navigation: IslandNavigation<IslandViewId>
  /**
   * While this is undefined, the panel reads "measuring..." in place of the size.
   */
  activeViewSize?: IslandActiveViewSize
  motion: IslandMotion
  onMotionChange: (motion: IslandMotion) => void
  canClear: boolean
  onClear: () => void
}

/** Changes how the island comes in, and which view it shows. */
export function IslandOptions(props: IslandOptionsProps) {
  const { navigation, activeViewSize: size, motion, onMotionChange } = props
  // Only the texts are rounded. An angle of 44.6 reads 45°, while the motion object keeps 44.6.
  const { isMorphing, entryAngleDeg, entryDistancePx, entryStartScale } = motion
  // Merges the changed field into a copy, so the other settings survive and the caller's object is
  // not altered. It starts from the motion of this render: two calls in one handler would not see
  // each other's change, so fields that change together belong in one call.
  const change = (fields: Partial<IslandMotion>) => onMotionChange({ ...motion, ...fields })
  return (
    <aside className="flex w-[210px] shrink-0 flex-col gap-3 text-xs">
      <div className="flex flex-wrap gap-1.5">
        {Object.entries(ISLAND_VIEWS).map(([name, id]) => (
          <Button
            key={id}
            size="sm"
            variant={navigation.current === id ? 'default' : 'outline'}
            onClick={() => navigation.replace(id)}
          >
            {name}
          </Button>
        ))}
        <Button size="sm" variant="ghost" onClick={() => navigation.reset('compact')}>
          <RotateCw /> Reset
        </Button>
      </div>
      <Button
        size="sm"
        variant="outline"
        className="h-auto py-1.5 whitespace-normal"
        aria-pressed={isMorphing}
        onClick={() => change({ isMorphing: !isMorphing })}
      >
        Morph from target (separate source offset): {isMorphing ? 'On' : 'Off'}
      </Button>
      <Slider
        label="Angle"
        text={`${Math.round(entryAngleDeg)}°`}
        value={entryAngleDeg}
        max={360}
        onChange={(entryAngleDeg) => change({ entryAngleDeg })}
      />
      <Slider
        label="Distance"
        text={`${Math.round(entryDistancePx)} px`}
        value={entryDistancePx}
        max={240}
        onChange={(entryDistancePx) => change({ entryDistancePx })}
      />
      <Slider
        label="Start scale"
        text={`${entryStartScale.toFixed(2)}x`}
        value={entryStartScale}
        min={0.06}
        max={1}
        step={0.01}
        onChange={(entryStartScale) => change({ entryStartScale })}
      />
      <Button size="sm" variant="outline" disabled={!props.canClear} onClick={props.onClear}>
        <Trash2 /> Clear island
      </Button>
      <p className="text-muted-foreground">Backstack: {navigation.stack.join(' → ')}</p>
      <p className="text-muted-foreground">
        Active view size: {size ? `${size.width}px × ${size.height}px` : 'measuring...'}
      </p>
    </aside>
  )
}

interface SliderProps {
  label: string
  /**
   * Separate from value because each slider has its own unit and rounding: a start scale of 0.5
   * reads "0.50x".
   */
  text: string
  value: number
  min?: number
  max: number
  step?: number
  onChange: (value: number) => void
}

/**
 * min and step are taken out to give them defaults, and range carries value and max to the input.
 * Start scale passes its own step of 0.01, since whole steps would be too coarse between 0.06 and
 * 1. The DOM reports the value as a string, so "0.35" is turned into the number 0.35 before
 * onChange. The label wraps the input and so names it without an id.
 */
function Slider({ label, text, min = 0, step = 1, onChange, ...range }: SliderProps) {
  return (
    <label className="grid grid-cols-[1fr_auto] gap-y-1">
      <span>{label}</span>
      <output className="text-muted-foreground tabular-nums">{text}</output>
      <input
        type="range"
        className="col-span-2 accent-accent"
        min={min}
        step={step}
        {...range}
        onChange={({ currentTarget }) => onChange(Number(currentTarget.value))}
      />
    </label>
  )
}
