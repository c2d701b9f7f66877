import { Button } from '@lumet/ui/controls/Button'
import { Island } from '@lumet/ui/island/Island'
import { IslandContentView } from '@lumet/ui/island/IslandContentView'
import { IslandFollowUpContentView } from '@lumet/ui/island/IslandFollowUpContentView'
import { useIslandNavigation } from '@lumet/ui/island/use-island-navigation'
import { useState } from 'react'
import { entry } from '../entry'

interface IslandDemoProps {
  isDialog: boolean
  dismissOnPointerDownOutside: boolean
}

/** Changes its size with its content. */
function IslandDemo(props: IslandDemoProps) {
  const navigation = useIslandNavigation<'compact' | 'note'>('compact')
  const [note, setNote] = useState('')
  const [isVisible, setVisible] = useState(true)
  const [size, setSize] = useState('')
  return (
    <div className="flex h-full flex-col justify-between p-6">
      <div className="flex items-center gap-4 text-sm">
        <Button variant="outline" onClick={() => setVisible(true)}>
          Show
        </Button>
        {navigation.stack.join(' → ')} {size}
      </div>
      <div className="flex justify-center">
        <Island
          {...props}
          activeViewId={navigation.current}
          isVisible={isVisible}
          onRequestClose={() => setVisible(false)}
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
    </div>
  )
}

export const containerTransitionsComponents = [
  entry({
    id: 'island',
    name: 'Island',
    category: 'Island',
    description: 'A small floating panel that grows into other views',
    component: IslandDemo,
    layout: 'full',
    props: [
      { name: 'isDialog', control: { type: 'boolean' }, defaultValue: true },
      { name: 'dismissOnPointerDownOutside', control: { type: 'boolean' }, defaultValue: false },
    ],
  }),
]
