/*
 * Supplies a short turn of six finished steps that mixes file tools, shell commands and calls to
 * outside sources, plus a fixed closing answer. The list comes from a function, so its timestamps
 * are counted from each call.
 */
import type { ResponseContent } from '@lumet/ui/chat/turn-types'
import { ask, completed, edit, read, run } from './steps'

/**
 * Shared by the first two steps, so that the edit touches the file just read.
 */
const BUTTON = 'src/components/Button.tsx'

/** Another list each time, which begins anew in a playback. */
export const createSimpleMix = () =>
  completed('simple', [
    [5, read(BUTTON)],
    [4, edit(BUTTON)],
    [3, run('Git', 'git status', 'Checking repository status')],
    [2, run('npm', 'npm test', 'Running the test suite')],
    [
      1,
      ask('Slack', 'slack_send_message', 'Send Message', 'Sending a message to the team', {
        channel: '#dev',
        text: 'Hello, team!',
      }),
    ],
    [
      0,
      ask('Stripe', 'api_stripe', 'List Customers', 'Fetching customer list', {
        path: '/v1/customers',
        method: 'GET',
      }),
    ],
  ])

export const shortResponse: ResponseContent = {
  text: "I've completed the requested operations. All tasks have been processed successfully.",
  isStreaming: false,
}
