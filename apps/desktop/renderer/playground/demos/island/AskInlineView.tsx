/*
 * Renders a form for asking about a selected passage, inside an IslandContentView. The caller owns
 * the note: typing goes out through onNoteChange and comes back as note, and submitting hands that
 * same text to onSubmit. The scope is kept here and decides only which of its buttons looks
 * pressed. Cancel, Back and Escape all end in onCancel.
 */
import { Button } from '@lumet/ui/controls/Button'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { Input } from '@lumet/ui/controls/Input'
import { IslandContentView, type IslandContentViewProps } from '@/playground/parts/island/IslandContentView'
import { Check, X } from 'lucide-react'
import { useState } from 'react'

/**
 * Accepts what IslandContentView does except children, which this view provides itself. The props
 * not named here are handed on unchanged.
 */
interface AskInlineViewProps extends Omit<IslandContentViewProps, 'children'> {
  note: string
  onNoteChange: (note: string) => void
  onCancel: () => void
  onSubmit: (note: string) => void
}

/**
 * The keys are what the scope state holds, the values are the button texts. The buttons are drawn
 * in the order written here.
 */
const SCOPES = { selection: 'Selection only', full: 'Full response' }

/** A larger view, with a question about a passage. */
export function AskInlineView({ note, onNoteChange, onCancel, onSubmit, ...view }: AskInlineViewProps) {
  // Inferred as a plain string, so the compiler does not check that it is a key of SCOPES; a value
  // that is none would leave both buttons unpressed.
  const [scope, setScope] = useState('selection')
  return (
    <IslandContentView {...view}>
      <form
        className="flex w-[500px] max-w-full flex-col gap-3 p-3 text-sm"
        onSubmit={(event) => {
          // Enter in the text field arrives here as well as the Ask button. Without preventDefault
          // the browser would submit the form itself and load the page anew.
          event.preventDefault()
          onSubmit(note)
        }}
        onKeyDown={(event) => {
          // While text is being composed with an input method, Escape belongs to that method and
          // must not close the view. The handler sits on the form, so the key works from any
          // control inside it.
          if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
          event.preventDefault()
          onCancel()
        }}
      >
        <header className="flex items-start gap-2">
          <div className="flex-1">
            <h3 className="font-medium">Ask inline</h3>
            <p className="text-xs text-muted-foreground">Ask a targeted question on selected content</p>
          </div>
          <IconButton icon={X} label="Back" onClick={onCancel} />
        </header>
        <figure className="rounded-md bg-foreground/4 p-2 text-xs">
          <figcaption className="text-muted-foreground">Selection preview</figcaption>
          <q className="line-clamp-2">
            ...requestAnimationFrame + intersectsNode checks with diff-style add/remove...
          </q>
        </figure>
        <div className="flex gap-1">
          {Object.entries(SCOPES).map(([id, name]) => (
            <Button
              key={id}
              type="button"
              size="sm"
              variant={scope === id ? 'secondary' : 'ghost'}
              aria-pressed={scope === id}
              onClick={() => setScope(id)}
            >
              {name}
            </Button>
          ))}
        </div>
        <Input
          autoFocus
          value={note}
          placeholder="What does this imply for the transition architecture?"
          onChange={({ currentTarget }) => onNoteChange(currentTarget.value)}
        />
        <div className="flex justify-end gap-2">
          <Button type="button" size="sm" variant="ghost" onClick={onCancel}>
            Cancel
          </Button>
          <Button type="submit" size="sm">
            <Check /> Ask
          </Button>
        </div>
      </form>
    </IslandContentView>
  )
}
