import { TurnCard } from '@lumet/ui/chat/TurnCard'
import type { ActivityItem } from '@lumet/ui/chat/turn-types'
import { UserMessageBubble } from '@lumet/ui/chat/UserMessageBubble'
import { Button } from '@lumet/ui/controls/Button'
import { Play, RotateCcw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { log } from '../../mock-log'
import { entry } from '../entry'
import { SCRIPTED_TURNS, type ScriptedTurn } from '../scripted-turns'

const STEP_MS = 1500

interface TurnCardModesDemoProps extends Pick<ScriptedTurn, 'userMessage' | 'activities' | 'response'> {
  displayMode: 'informative' | 'detailed'
}

/** A whole turn, which can also be watched as it comes in. */
function TurnCardModesDemo({ userMessage, activities, response, displayMode }: TurnCardModesDemoProps) {
  const [playing, setPlaying] = useState<ActivityItem[]>()
  const isPlaying = playing === activities
  const begun = Math.floor(useMilliseconds(isPlaying, activities.length * STEP_MS) / STEP_MS)
  const isDone = !isPlaying || begun >= activities.length
  const shown = isPlaying
    ? activities
        .slice(0, begun + 1)
        .map((step, i): ActivityItem => (i === begun ? { ...step, status: 'running' } : step))
    : activities
  return (
    <div className="flex w-full flex-col gap-3 p-6">
      <Button
        variant="outline"
        size="sm"
        className="self-start"
        onClick={() => setPlaying(isPlaying ? undefined : activities)}
      >
        {isPlaying ? <RotateCcw /> : <Play />}
        {isPlaying ? 'Reset' : 'Play'}
      </Button>
      <UserMessageBubble content={userMessage} />
      <TurnCard
        activities={shown}
        response={isDone ? response : undefined}
        isStreaming={!isDone}
        isComplete={isDone}
        defaultExpanded
        displayMode={displayMode}
        animateResponse={isPlaying}
        onOpenFile={(path) => log('onOpenFile', path)}
        onOpenUrl={(url) => log('onOpenUrl', url)}
        onOpenActivityDetails={({ id, toolName }) => log('onOpenActivityDetails', id, toolName)}
      />
    </div>
  )
}

/** Since it was switched on, up to the end. */
function useMilliseconds(isOn: boolean, end: number): number {
  const [passed, setPassed] = useState(0)
  useEffect(() => {
    if (!isOn) return
    const start = performance.now()
    const timer = setInterval(() => {
      const now = performance.now() - start
      setPassed(Math.min(now, end))
      if (now >= end) clearInterval(timer)
    }, 50)
    return () => {
      clearInterval(timer)
      setPassed(0)
    }
  }, [isOn, end])
  return passed
}

const ANSWER = `${SCRIPTED_TURNS[1]!.response.text}\n\n`.repeat(4)

/** An answer as it is written. */
function StreamingTurnCard({ speed }: { speed: number }) {
  const passed = useMilliseconds(speed > 0, (ANSWER.length / speed) * 1000)
  const text = ANSWER.slice(0, Math.ceil((passed / 1000) * speed))
  const isStreaming = text.length < ANSWER.length
  return (
    <div className="w-full p-6">
      <TurnCard
        activities={[]}
        response={text ? { text, isStreaming, messageId: 'm' } : undefined}
        isStreaming={isStreaming}
        isComplete={!isStreaming}
      />
    </div>
  )
}

export const turnCardModesComponents = [
  entry({
    id: 'turn-card-modes-all',
    name: 'All Tool Types',
    category: 'TurnCard Modes',
    description: 'Compare Informative vs Detailed mode with various tool types and workflows',
    component: TurnCardModesDemo,
    layout: 'top',
    props: [
      {
        name: 'displayMode',
        control: {
          type: 'select',
          options: [
            { label: 'Informative', value: 'informative' },
            { label: 'Detailed', value: 'detailed' },
          ],
        },
        defaultValue: 'detailed',
      },
    ],
    variants: [
      ...SCRIPTED_TURNS.map(({ name, ...turn }) => ({ name, props: turn })),
      { name: 'Informative', props: { ...SCRIPTED_TURNS[0], displayMode: 'informative' as const } },
    ],
    mockData: () => SCRIPTED_TURNS[0]!,
  }),
  entry({
    id: 'turn-card-streaming-sim',
    name: 'TurnCard (Streaming Sim)',
    category: 'Turn Cards',
    description: 'An answer that is being written',
    component: StreamingTurnCard,
    layout: 'top',
    props: [
      {
        name: 'speed',
        description: 'Characters a second',
        control: { type: 'number', min: 10, step: 50 },
        defaultValue: 400,
      },
    ],
    variants: [{ name: 'Slow', props: { speed: 60 } }],
  }),
]
