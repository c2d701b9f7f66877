/*
 * Builds one finished turn of twelve tool steps about an expired-token incident, together with the
 * answer that closes it. The helpers from `steps` shape the single steps, and `completed` then
 * gives them ids and timestamps. That happens once, when the module loads, so the ages count back
 * from the load and not from the moment the turn is shown. The answer is the raw text of a
 * Markdown document.
 */
import type { ResponseContent } from '@lumet/ui/chat/turn-types'
import text from '../../texts/incident-response.md?raw'
import { ask, completed, edit, read, run } from './steps'

/**
 * The first step sends this as it is and the last one spreads it and adds a status, so both name
 * the same issue. The message, edit and pull request texts repeat the id by hand and must change
 * with it.
 */
const ISSUE = { issue_id: 'AUTH-42' }
const VALIDATOR = 'src/auth/token-validator.ts'

/**
 * The first number of each pair is an age in seconds, falling by five from 60 to 5. `completed`
 * keeps the given order and does not sort, so a new step must stand where its age belongs. The ids
 * follow the position, from `incident-1` to `incident-12`.
 */
export const incidentResponseActivities = completed('incident', [
  [
    60,
    ask(
      'Sentry',
      'sentry_get_issue',
      'Get Issue Details',
      'Fetching error details and stack trace for authentication failure',
      ISSUE,
    ),
  ],
  [
    55,
    ask(
      'Slack',
      'slack_send_message',
      'Post Alert',
      'Alerting the engineering team about the production incident',
      { channel: '#incidents', text: 'P1: users are signed out, see AUTH-42' },
    ),
  ],
  [50, read(VALIDATOR)],
  [
    45,
    {
      toolName: 'Grep',
      intent: 'Searching for all occurrences of TokenExpiredError handling',
      toolInput: { pattern: 'TokenExpiredError', path: 'src/' },
    },
  ],
  [40, read('config/auth.json')],
  [
    35,
    edit(
      VALIDATOR,
      'const KEY_ROTATION_MS = 24 * HOUR',
      'const KEY_ROTATION_MS = HOUR // as long as a key holds, see AUTH-42',
    ),
  ],
  [30, run('Git', 'git switch -c hotfix/key-rotation', 'Creating hotfix branch for the authentication fix')],
  [25, run('npm', 'npm test -- auth', 'Running authentication service tests')],
  [
    20,
    run(
      'Git',
      'git add -A && git commit -m "Rotate keys every hour" && git push -u origin hotfix/key-rotation',
      'Committing hotfix and pushing to remote',
    ),
  ],
  [
    15,
    run(
      'GitHub',
      'gh pr create --title "Rotate keys every hour" --body "Fixes AUTH-42" --label hotfix,auth',
      'Creating pull request for the hotfix',
    ),
  ],
  [
    10,
    ask('Slack', 'slack_send_message', 'Update Status', 'Updating the team with fix status and PR link', {
      channel: '#incidents',
      text: 'A fix is in review: keys expired before they were rotated',
    }),
  ],
  [
    5,
    ask(
      'Sentry',
      'sentry_update_issue',
      'Update Issue Status',
      'Marking the Sentry issue as resolving with PR reference',
      { ...ISSUE, status: 'resolving' },
    ),
  ],
])

export const incidentResponseResponse: ResponseContent = { text, isStreaming: false }
