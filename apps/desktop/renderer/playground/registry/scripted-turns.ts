/*
 * Builds finished agent turns from short scripts, for showing turns without an agent. Small
 * helpers each describe one tool call as a `Step`; `turn` then adds the id, type, status and time
 * that make it an activity. Calls to programs and sources also carry an icon, looked up by name or
 * drawn on the spot. Everything is built once, when the module loads, so the times count back from
 * that moment.
 */
import type { ActivityItem, ResponseContent } from '@lumet/ui/chat/turn-types'
import sampleIcons from './sample-icons.json'

export interface ScriptedTurn {
  name: string
  userMessage: string
  activities: ActivityItem[]
  response: ResponseContent
}

/**
 * What a script says of a tool call. The fields left out here are the ones that `turn` fills in.
 */
type Step = Omit<ActivityItem, 'id' | 'type' | 'status' | 'timestamp'>

/**
 * Widened to any string key, so that looking up an unknown name compiles. The keys must be lower
 * case to be found.
 */
const ICONS: Record<string, string> = sampleIcons

/** What no machine had an icon for gets a letter on a coloured tile. */
function getIcon(name: string): string {
  // Case is ignored, so `Docker` and `docker` find the same icon.
  const icon = ICONS[name.toLowerCase()]
  if (icon) return icon
  // The hue comes from the letters alone, so a name keeps its colour from one run to the next. For
  // `npm` the codes 110, 112 and 109 make 331, times 7 is 2317, and the remainder by 360 gives a
  // hue of 157.
  const hue = Array.from(name).reduce((sum, letter) => sum + letter.charCodeAt(0) * 7, 0) % 360
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><rect width="24" height="24" rx="5" fill="hsl(${hue} 55% 45%)"/><text x="12" y="17" font-family="sans-serif" font-size="14" font-weight="600" fill="white" text-anchor="middle">${name[0]}</text></svg>`
  // Encoding is needed because the markup holds percent signs, spaces and quotes; a bare `%` in a
  // data URL would be read as the start of an escape.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`
}

const read = (path: string): Step => ({ toolName: 'Read', toolInput: { file_path: path } })
/**
 * The replaced and new strings are the same for each path, so these edits differ only in the file
 * they name.
 */
const edit = (path: string): Step => ({
  toolName: 'Edit',
  toolInput: { file_path: path, old_string: 'a', new_string: 'b' },
})
const write = (path: string): Step => ({ toolName: 'Write', toolInput: { file_path: path, content: '…' } })
/**
 * The intent is given twice: as the step's own field and as the `description` in the tool's input.
 * The program's name is both the label and the key for its icon.
 */
const run = (program: string, command: string, intent: string): Step => ({
  toolName: 'Bash',
  intent,
  toolInput: { command, description: intent },
  toolDisplayMeta: { displayName: program, category: 'native', iconDataUrl: getIcon(program) },
})
/**
 * Describes a call to a source's tool. `Slack` with `send_message` becomes the tool name
 * `mcp__slack__send_message`, while the label keeps its capital. The intent and display name are
 * repeated in the input with a leading underscore, and since they come after `args`, they win over
 * entries of the same name.
 */
const ask = (
  source: string,
  tool: string,
  displayName: string,
  intent: string,
  args: Record<string, unknown> = {},
): Step => ({
  toolName: `mcp__${source.toLowerCase()}__${tool}`,
  displayName,
  intent,
  toolInput: { ...args, _intent: intent, _displayName: displayName },
  toolDisplayMeta: { displayName: source, category: 'source', iconDataUrl: getIcon(source) },
})

/**
 * Turns a script into a completed turn. Activity ids are the name and a position counted from one,
 * such as `Simple-1`, so two turns of the same name would share ids.
 */
function turn(name: string, userMessage: string, steps: Step[], text: string): ScriptedTurn {
  // Read once, so that the steps lie exactly five seconds apart, in order and all in the past.
  // With six steps the first is 30 seconds old and the last 5.
  const now = Date.now()
  return {
    name,
    userMessage,
    activities: steps.map((step, i) => ({
      id: `${name}-${i + 1}`,
      type: 'tool',
      status: 'completed',
      timestamp: now - (steps.length - i) * 5000,
      ...step,
    })),
    response: { text, isStreaming: false },
  }
}

/**
 * From a short mixed turn to long ones with headings, tables, a checklist and a code block in the
 * answer. The search step in `Incident` is written out by hand, as no helper makes that tool, and
 * so it has no icon.
 */
export const SCRIPTED_TURNS: ScriptedTurn[] = [
  turn(
    'Simple',
    'Check the repo status, run tests, and notify the team on Slack.',
    [
      read('src/components/Button.tsx'),
      edit('src/components/Button.tsx'),
      run('Git', 'git status', 'Checking repository status'),
      run('npm', 'npm test', 'Running the test suite'),
      ask('Slack', 'send_message', 'Send Message', 'Sending a message to the team', { channel: '#dev' }),
      ask('Stripe', 'api_stripe', 'List Customers', 'Fetching customer list', { path: '/v1/customers' }),
    ],
    "I've completed the requested operations. All tasks have been processed successfully.",
  ),
  turn(
    'Incident',
    "There's a spike in errors on the dashboard. Can you investigate and fix the issue?",
    [
      ask('Sentry', 'get_issue', 'Get Issue Details', 'Fetching error details for the sign-in failure', {
        issue_id: 'AUTH-42',
      }),
      ask('Slack', 'send_message', 'Post Alert', 'Alerting the engineering team', { channel: '#incidents' }),
      read('src/auth/token-validator.ts'),
      {
        toolName: 'Grep',
        intent: 'Searching for TokenExpiredError',
        toolInput: { pattern: 'TokenExpiredError' },
      },
      read('config/auth.json'),
      edit('src/auth/token-validator.ts'),
      run('Git', 'git switch -c hotfix/keys', 'Creating hotfix branch'),
      run('npm', 'npm test -- auth', 'Running authentication tests'),
      run('Git', 'git push -u origin hotfix/keys', 'Committing hotfix and pushing to remote'),
      run('GitHub', 'gh pr create --fill', 'Creating pull request for the hotfix'),
      ask('Slack', 'send_message', 'Update Status', 'Updating the team', { channel: '#incidents' }),
      ask('Sentry', 'update_issue', 'Update Issue Status', 'Marking the issue as resolving'),
    ],
    `## Sign-in works again

### Root cause

Keys were rotated once a day, but expire after an hour.

### Timeline

| Time | What happened |
|---|---|
| 09:12 | First errors |
| 09:31 | Hotfix pushed |

### Follow-ups

- [ ] Alert on expired keys
- [ ] Test the rotation`,
  ),
  turn(
    'Deployment',
    'Deploy the new preferences page to production.',
    [
      read('docs/preferences.md'),
      run('Git', 'git log --oneline -5', 'Checking recent commits'),
      write('src/api/preferences.ts'),
      edit('src/api/index.ts'),
      run('npm', 'npm install zod', 'Installing what the page needs'),
      run('npm', 'npm test -- preferences', 'Running the unit tests'),
      run('Docker', 'docker build -t shop:1.8 .', 'Building the container image'),
      run('Docker', 'docker push registry.example/shop:1.8', 'Pushing the container image'),
      run('Kubernetes', 'kubectl apply -f staging/', 'Deploying to staging'),
      run('Kubernetes', 'kubectl apply -f production/', 'Deploying to production cluster'),
      ask('Slack', 'send_message', 'Announce Deployment', 'Telling the team', { channel: '#releases' }),
    ],
    '## Version 1.8 is live\n\n| Stage | Duration |\n|---|---:|\n| Tests | 2 min |\n| Image | 4 min |\n| Rollout | 3 min |\n\nTo go back:\n\n```bash\nkubectl rollout undo deployment/shop\n```',
  ),
  turn(
    'Customer support',
    'I got an email from a customer about a billing issue. Can you help resolve it?',
    [
      ask('Gmail', 'api_gmail', 'Read Email', 'Reading the complaint', { method: 'GET' }),
      ask('Stripe', 'api_stripe', 'Search Customer', 'Looking up the customer', { method: 'GET' }),
      ask('Stripe', 'api_stripe', 'List Invoices', 'Retrieving recent invoices', { method: 'GET' }),
      run('PostgreSQL', "psql -c 'SELECT * FROM customers'", 'Querying the customer’s account'),
      ask('ClickUp', 'create_task', 'Create Task', 'Creating a support ticket', { priority: 2 }),
      ask('Stripe', 'api_stripe', 'Create Refund', 'Refunding the duplicate charge', { method: 'POST' }),
      ask('Gmail', 'api_gmail', 'Create Draft', 'Drafting an apology', { method: 'POST' }),
    ],
    '## The second charge is refunded\n\n1. Refunded the duplicate invoice\n2. Created a ticket for the billing team\n3. Drafted an answer to the customer',
  ),
]
