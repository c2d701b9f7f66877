/*
 * Feeds a long Markdown answer to a TurnCard piece by piece. The hook returns a growing prefix of
 * the text, and the card counts as streaming for as long as that prefix is shorter than the whole.
 */
import { TurnCard } from '@lumet/ui/chat/TurnCard'
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { useEffect, useState } from 'react'

const SECTION = `## Where it is checked

Each request first passes the **session filter** in \`src/auth/filter.ts\`, which reads the cookie and looks the session up.

- Unknown sessions are sent to the sign-in page
- Old ones are renewed, once an hour at most
- All others go on

\`\`\`typescript
export class AuthHandler {
  async check(request: Request) {
    const session = await this.sessions.find(request.cookie)
    return session ?? redirect('/sign-in')
  }
}
\`\`\`

| Step | Time |
|---|---:|
| Filter | 2 ms |
| Session | 5 ms |

`
const TEXT = SECTION.repeat(4) + 'Shall I look into the token handling next?'

/** \`?speed=\` sets how many characters come in a second. */
function useArrivingText(speed: number): string {
  const [length, setLength] = useState(0)
  useEffect(() => {
    const start = performance.now()
    const timer = setInterval(() => {
      // Worked out from the time passed, not added up per tick, so late timers don't slow the text
      // down: at 400 a second, 1.5 seconds give 600 characters.
      const arrived = Math.floor(((performance.now() - start) / 1000) * speed)
      setLength(Math.min(TEXT.length, arrived))
      if (arrived >= TEXT.length) clearInterval(timer)
    }, 50)
    // Stops the timer on unmount or when the speed changes.
    return () => clearInterval(timer)
  }, [speed])
  return TEXT.slice(0, length)
}

export default function StreamingAnswer() {
  // A missing parameter gives 0 and an unreadable one NaN; both are falsy and end up as 400.
  const speed = Number(new URLSearchParams(window.location.search).get('speed')) || 400
  const text = useArrivingText(speed)
  const isStreaming = text.length < TEXT.length
  return (
    <TooltipProvider>
      <main className="mx-auto max-w-[760px] p-8">
        <TurnCard
          activities={[]}
          response={{ text, isStreaming, messageId: 'm' }}
          isStreaming={isStreaming}
          isComplete={!isStreaming}
        />
      </main>
    </TooltipProvider>
  )
}
