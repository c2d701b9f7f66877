/*
 * Shows one turn in a chosen display mode, either whole or played back step by step. The playback
 * hook owns the progress, and its flags decide what the card gets: all activities before the
 * start, the played steps after it, and the response only while nothing is playing. The display
 * mode is kept apart from this, so switching it doesn't disturb a running playback.
 */
import type { DisplayMode } from '@lumet/ui/chat/describe-activity'
import { TurnCard } from '@lumet/ui/chat/TurnCard'
import type { ActivityItem, ResponseContent } from '@lumet/ui/chat/turn-types'
import { UserMessageBubble } from '@lumet/ui/chat/UserMessageBubble'
import { Button } from '@lumet/ui/controls/Button'
import { Play, RotateCcw } from 'lucide-react'
import { useState } from 'react'
import { usePlayback } from './use-playback'

export interface TurnCardModesDemoProps {
  activities: ActivityItem[]
  response?: ResponseContent
  userMessage?: string
  initialMode?: DisplayMode
}

/**
 * Has a key for each display mode offered below, since the hint is looked up by the current mode.
 */
const HINTS = {
  informative: 'Hides MCP/API tool names and params, shows only source + intent',
  detailed: 'Shows full tool names, params, and all metadata',
}

/** A whole turn in both modes, which can also be watched as it comes in. */
export function TurnCardModesDemo(props: TurnCardModesDemoProps) {
  const { activities, response, userMessage, initialMode = 'detailed' } = props
  // Stores the choice with the initial mode in force when it was made. If that was 'detailed' and
  // the user picks 'informative', the choice holds while the prop stays 'detailed'; once the prop
  // changes, the two differ and the prop wins, with no effect needed to reset the state.
  const [chosen, setChosen] = useState({ mode: initialMode, at: initialMode })
  // What was chosen here holds until another one is given.
  const mode = chosen.at === initialMode ? chosen.mode : initialMode
  // Started and playing are separate: after the last step playing ends but started remains, so the
  // button still offers a reset and the response can appear.
  const { steps, isPlaying, hasStarted, play, reset } = usePlayback(activities)
  // The button resets as soon as playback has started, even halfway through. While playing, the
  // response is withheld and the card counts as streaming; both change in the same render when
  // playing ends.
  return (
    <div className="flex w-full flex-col gap-4">
      <div className="flex flex-wrap items-center gap-2 text-sm">
        <Button size="sm" variant="outline" onClick={hasStarted ? reset : play}>
          {hasStarted ? <RotateCcw /> : <Play />}
          {hasStarted ? 'Reset' : 'Play'}
        </Button>
        <span className="mx-1 h-5 w-px bg-border" />
        <span>Display Mode:</span>
        {(['informative', 'detailed'] as const).map((each) => (
          <Button
            key={each}
            size="sm"
            variant={each === mode ? 'default' : 'outline'}
            aria-pressed={each === mode}
            className="capitalize"
            onClick={() => setChosen({ mode: each, at: initialMode })}
          >
            {each}
          </Button>
        ))}
        <span className="text-xs text-muted-foreground">{HINTS[mode]}</span>
      </div>
      {userMessage && <UserMessageBubble content={userMessage} />}
      <TurnCard
        sessionId="playground-modes"
        turnId="playground-turn"
        activities={hasStarted && steps ? steps : activities}
        response={isPlaying ? undefined : response}
        isStreaming={isPlaying}
        isComplete={!isPlaying}
        defaultExpanded
        displayMode={mode}
        animateResponse={hasStarted}
        onOpenFile={(path) => console.log('[Playground] Open file:', path)}
        onOpenUrl={(url) => console.log('[Playground] Open URL:', url)}
        onOpenActivityDetails={({ id, toolName }) =>
          console.log('[Playground] Open activity details:', id, toolName)
        }
      />
    </div>
  )
}
