/*
 * Shows an island that switches between a compact view with buttons and a note view. The
 * navigation hook holds the stack of views, whose current entry selects what the island displays,
 * while visibility, draft and measured size are kept here. The line above prints the stack and
 * size as they change.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Island } from '@lumet/ui/island/Island'
import { IslandContentView } from '@lumet/ui/island/IslandContentView'
import { IslandFollowUpContentView } from '@lumet/ui/island/IslandFollowUpContentView'
import { useIslandNavigation } from '@lumet/ui/island/use-island-navigation'
import { useState } from 'react'

export default function IslandSample() {
  // Follow up pushes 'note', cancelling pops it, and submitting resets the stack to 'compact'.
  const navigation = useIslandNavigation<'compact' | 'note'>('compact')
  // Kept outside the island, and neither cancelling nor submitting empties it, so the draft is
  // there when the note is opened again.
  const [note, setNote] = useState('')
  // A close request hides the island; the Show button brings it back without touching the
  // navigation.
  const [isVisible, setIsVisible] = useState(true)
  const [size, setSize] = useState('')
  return (
    <main className="p-8">
      <Button variant="outline" onClick={() => setIsVisible(true)}>
        Show
      </Button>
      <p className="py-4 text-sm">
        {navigation.stack.join(' → ')} {size}
      </p>
      <div className="flex h-80 items-end justify-center rounded-lg pb-6 shadow-thin">
        <Island
          activeViewId={navigation.current}
          isVisible={isVisible}
          isDialog
          dismissOnPointerDownOutside
          onRequestClose={() => setIsVisible(false)}
          onActiveViewSizeChange={({ width, height }) => setSize(`${width} × ${height}`)}
        >
          <IslandContentView id="compact">
            <div className="flex gap-1 p-1">
              <Button size="sm" variant="ghost" onClick={() => navigation.push('note')}>
                Follow up
              </Button>
              <Button size="sm" variant="ghost">
                Highlight
              </Button>
            </div>
          </IslandContentView>
          <IslandFollowUpContentView
            id="note"
            value={note}
            onValueChange={setNote}
            onCancel={navigation.pop}
            onSubmit={() => navigation.reset('compact')}
          />
        </Island>
      </div>
    </main>
  )
}
