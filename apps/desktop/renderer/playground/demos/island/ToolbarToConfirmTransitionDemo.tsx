/*
 * Shows an island that can start on any of its three views, where a choice in the compact view
 * pushes a second one to confirm it, and the footer repeats what was confirmed last. Navigation
 * decides which view is active, while a single note is shared by both confirming views. Clearing
 * runs in steps: the island is made invisible first, and its exit callback then swaps it for a
 * line with a button that spawns a new one. The options panel beside it gets the same navigation,
 * motion and clear function, so both sides act on one state.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Island, type IslandActiveViewSize } from '@/playground/parts/island/Island'
import { IslandContentView } from '@/playground/parts/island/IslandContentView'
import { IslandFollowUpContentView } from '@/playground/parts/island/IslandFollowUpContentView'
import { useIslandNavigation } from '@/playground/parts/island/use-island-navigation'
import { CornerDownRight, MessageCircle } from 'lucide-react'
import { useState } from 'react'
import { AskInlineView } from './AskInlineView'
import { IslandOptions } from './IslandOptions'
import type { IslandMotion, IslandViewId } from './island-views'

/**
 * Kept outside the component, so every render hands the views the same object.
 */
const MORPH_TARGET = { x: 340, y: 540, width: 24, height: 24 }

/** A toolbar that grows into a view to confirm what was chosen, and back. */
export function ToolbarToConfirmTransitionDemo({ initialView }: { initialView: IslandViewId }) {
  const navigation = useIslandNavigation<IslandViewId>(initialView)
  // Cancelling pops the view but leaves this text alone, so it is there again when either
  // confirming view is opened next.
  const [note, setNote] = useState('')
  const [lastConfirmed, setLastConfirmed] = useState<string>()
  // Undefined until the island reports a size, and again once it is cleared.
  const [size, setSize] = useState<IslandActiveViewSize>()
  // Moves from shown to leaving in clear, to gone when the exit has ended, and back to shown in
  // spawn. The island stays mounted while leaving, since it could not play its exit otherwise.
  const [stage, setStage] = useState<'shown' | 'leaving' | 'gone'>('shown')
  const [motion, setMotion] = useState<IslandMotion>({
    isMorphing: false,
    entryAngleDeg: 220,
    entryDistancePx: 60,
    entryStartScale: 0.25,
  })
  // All three views get the same target, or undefined while morphing is off.
  const morphFrom = motion.isMorphing ? MORPH_TARGET : undefined

  // Blank text leaves no stray colon, because filter drops the empty string: 'Follow up' with '
  // check it ' gives 'Follow up: check it', and with only spaces just 'Follow up'. The note is
  // emptied so that the next confirming view starts blank.
  const confirm = (intent: string, text: string) => {
    setLastConfirmed([intent, text.trim()].filter(Boolean).join(': '))
    setNote('')
    navigation.reset('compact')
  }
  // A press outside, a close request and the options panel can all end up here. Without the guard
  // a call after the exit would set the stage from gone back to leaving and mount an invisible
  // island again.
  const clear = () => {
    if (stage !== 'shown') return
    setStage('leaving')
    setSize(undefined)
  }
  // Starts on the compact view whatever initialView was. The motion settings and the last
  // confirmation outlive the old island.
  const spawn = () => {
    setStage('shown')
    setNote('')
    navigation.reset('compact')
  }

  return (
    <div className="flex min-h-full w-full flex-col gap-4 p-4 text-sm">
      <header>
        <h3 className="font-medium">Island</h3>
        <p className="text-muted-foreground">
          Generic island and content views with a way back. All views come and go on one curve.
        </p>
      </header>
      <div className="flex min-h-0 flex-1 gap-4">
        <section className="relative flex min-h-80 min-w-0 flex-1 items-end justify-center overflow-hidden rounded-lg border p-4">
          {stage === 'gone' ? (
            <p className="text-muted-foreground">
              Island cleared.
              <Button variant="link" onClick={spawn}>
                Spawn fresh island
              </Button>
            </p>
          ) : (
            <Island
              activeViewId={navigation.current}
              isVisible={stage === 'shown'}
              onExitComplete={() => setStage('gone')}
              onActiveViewSizeChange={setSize}
              dismissOnPointerDownOutside
              onRequestClose={clear}
              transitionConfig={motion}
            >
              <IslandContentView id="compact" morphFrom={morphFrom}>
                <div className="flex gap-1 p-1">
                  <Button size="sm" variant="ghost" onClick={() => navigation.push('confirm-follow-up')}>
                    <CornerDownRight /> Follow up
                  </Button>
                  <Button size="sm" variant="ghost" onClick={() => navigation.push('confirm-ask-inline')}>
                    <MessageCircle /> Ask inline
                  </Button>
                </div>
              </IslandContentView>
              <IslandFollowUpContentView
                id="confirm-follow-up"
                morphFrom={morphFrom}
                value={note}
                onValueChange={setNote}
                maxInputHeight={400}
                onCancel={navigation.pop}
                onSubmit={(text) => confirm('Follow up', text)}
              />
              <AskInlineView
                id="confirm-ask-inline"
                anchorY="top"
                morphFrom={morphFrom}
                note={note}
                onNoteChange={setNote}
                onCancel={navigation.pop}
                onSubmit={(text) => confirm('Ask inline', text)}
              />
            </Island>
          )}
        </section>
        {/* A press here would otherwise dismiss the island before an option can be tried on it. */}
        <div onPointerDown={(event) => event.stopPropagation()}>
          <IslandOptions
            navigation={navigation}
            activeViewSize={size}
            motion={motion}
            onMotionChange={setMotion}
            canClear={stage === 'shown'}
            onClear={clear}
          />
        </div>
      </div>
      <footer className="text-muted-foreground">
        {lastConfirmed ? `Last confirmed: ${lastConfirmed}` : 'No confirmation submitted yet.'}
      </footer>
    </div>
  )
}
