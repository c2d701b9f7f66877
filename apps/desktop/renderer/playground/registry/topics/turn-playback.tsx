import { TurnCard } from '@lumet/ui/chat/TurnCard'
import type { ActivityItem } from '@lumet/ui/chat/turn-types'
import { useEffect, useState } from 'react'
import { entry } from '../entry'

const SECTION = `## Where it is checked

Each request first passes the **session filter** in \`src/auth/filter.ts\`, which reads the cookie.

- Unknown sessions are sent to the sign-in page
- Old ones are renewed, once an hour at most

\`\`\`typescript
export class AuthHandler {
  async check(request: Request) {
    return (await this.sessions.find(request.cookie)) ?? redirect('/sign-in')
  }
}
\`\`\`

`
const ANSWER = `${SECTION.repeat(4)}Shall I look into the token handling next?`

const STEPS = ['Search for handlers', 'Read the filter', 'Read the sessions', 'Run the tests'].map(
  (intent, i): ActivityItem => ({
    id: `step-${i}`,
    type: 'tool',
    status: 'completed',
    timestamp: i,
    toolName: i < 3 ? 'Read' : 'Bash',
    toolUseId: `step-${i}`,
    intent,
  }),
)
const STEP_MS = 900

interface TurnPlaybackProps {
  /** In characters a second. */
  speed: number
  hasSteps: boolean
}

/** A turn as it comes in: first the steps, then the answer. */
function TurnPlayback({ speed, hasSteps }: TurnPlaybackProps) {
  const passed = useMilliseconds(`${speed} ${hasSteps}`)
  const begun = hasSteps ? Math.floor(passed / STEP_MS) + 1 : 0
  const stepsEnd = hasSteps ? STEPS.length * STEP_MS : 0
  const text = ANSWER.slice(0, Math.max(0, Math.floor(((passed - stepsEnd) / 1000) * speed)))
  const isStreaming = text.length < ANSWER.length
  return (
    <div className="w-full p-6">
      <TurnCard
        activities={STEPS.slice(0, begun).map((step, i) =>
          i === begun - 1 && passed < stepsEnd ? { ...step, status: 'running' } : step,
        )}
        response={text ? { text, isStreaming, messageId: 'm' } : undefined}
        isStreaming={isStreaming}
        isComplete={!isStreaming}
      />
    </div>
  )
}

/** Since the key has changed; it ends after a minute. */
function useMilliseconds(key: string): number {
  const [passed, setPassed] = useState(0)
  useEffect(() => {
    const start = performance.now()
    const timer = setInterval(() => {
      const now = performance.now() - start
      setPassed(now)
      if (now > 60_000) clearInterval(timer)
    }, 50)
    return () => clearInterval(timer)
  }, [key])
  return passed
}

export const turnCardModesComponents = [
  entry({
    id: 'turn-playback',
    name: 'TurnCard (Playback)',
    category: 'TurnCard Modes',
    description: 'A turn that comes in while one watches',
    component: TurnPlayback,
    layout: 'top',
    props: [
      {
        name: 'speed',
        description: 'Characters a second',
        control: { type: 'number', min: 10, step: 50 },
        defaultValue: 400,
      },
      { name: 'hasSteps', control: { type: 'boolean' }, defaultValue: true },
    ],
    variants: [
      { name: 'Slow', props: { speed: 60 } },
      { name: 'Answer alone', props: { hasSteps: false } },
    ],
  }),
]
