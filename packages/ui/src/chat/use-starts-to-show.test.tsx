/*
 * Checks that a short answer is held back at first, whatever the server's clock says.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { afterEach, expect, test } from 'vitest'
import { serverNow, setServerClock } from '../lib/server-clock'
import { useStartsToShow } from './use-starts-to-show'

afterEach(() => setServerClock(0))

test.each([0, 600_000, -600_000])(
  'an answer waits after its beginning, with a server whose clock is %i ms ahead, too',
  (ahead) => {
    setServerClock(ahead)
    const Answer = ({ age }: { age: number }) =>
      useStartsToShow({ text: 'Let me see', isStreaming: true, streamStartTime: serverNow() - age })
        ? 'shown'
        : 'held back'
    // At age 0 the full 700 ms remain; at 1000 the wait is over. Static rendering runs no effects,
    // so no timer takes part.
    expect([0, 1000].map((age) => renderToStaticMarkup(<Answer age={age} />))).toEqual(['held back', 'shown'])
  },
)
