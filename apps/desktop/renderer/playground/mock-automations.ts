/*
 * Provides sample automations and their runs, with times counted back from the moment the module
 * loads. Small builders fill in what the entries share, and each entry adds or replaces the rest.
 * Ids come from counters as the lists are built, and the runs name their automation by such an id,
 * so the order of the first list decides which automation a run belongs to.
 */
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { AutomationListItem } from '@/lib/automations/automation-item'
import type { ExecutionEntry, WebhookDetails } from '@/lib/automations/execution-entries'

export const SAMPLE_ZONE = 'Europe/Vienna'

/**
 * Taken once, so all ages count from the same moment and the entries keep their distances in time.
 */
const now = Date.now()
const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/**
 * Counts up while the list below is built: the weather report becomes automation-1, the morning
 * news automation-10.
 */
let count = 0
/**
 * The extra fields are spread last and so can replace any default, as enabled: false does for the
 * pre-commit check. In the list below matcherIndex counts from 0 within each event: the three
 * automations for SchedulerTick have 0, 1 and 2.
 */
function automation(
  event: string,
  matcherIndex: number,
  name: string,
  prompts: string[],
  more: Partial<AutomationListItem> = {},
): AutomationListItem {
  return {
    id: `automation-${++count}`,
    hasStoredId: true,
    event,
    matcherIndex,
    name,
    enabled: true,
    actions: prompts.map((prompt) => ({ type: 'prompt', prompt })),
    ...more,
  }
}
/**
 * The age is in milliseconds before now. Without a mode, permissionMode is there but undefined.
 * The pre-commit check doesn't use this function, so it has no last run.
 */
const ran = (age: number, permissionMode?: PermissionMode) => ({ lastExecutedAt: now - age, permissionMode })

/**
 * New entries belong at the end, since one put in between would shift the ids that mockExecutions
 * refers to. The entries differ on purpose in what they fill: two prompts in the health check,
 * nested conditions in the priority one. Weekdays are set in two ways, by 1-5 in the weather
 * report's cron and by a condition beside the daily cron of the news.
 */
export const mockAutomations: AutomationListItem[] = [
  automation('SchedulerTick', 0, 'Daily Weather Report', ['Run @weather for today’s forecast in Vienna'], {
    ...ran(2 * MINUTE, 'safe'),
    cron: '0 9 * * 1-5',
    timezone: SAMPLE_ZONE,
    labels: ['Scheduled', 'weather'],
  }),
  automation(
    'LabelAdd',
    0,
    'Urgent Label Notification',
    ['Send a desktop notification: an urgent task was flagged'],
    { ...ran(5 * MINUTE, 'allow-all'), matcher: '^urgent$' },
  ),
  automation('PreToolUse', 0, 'Git Pre-commit Check', ['Run git diff --cached --check and report issues'], {
    enabled: false,
    matcher: 'Bash',
    permissionMode: 'safe',
  }),
  automation(
    'LabelAdd',
    1,
    'Label Change Logger',
    ['Append "Added: $LABEL" to ~/labels.log'],
    ran(HOUR, 'allow-all'),
  ),
  automation(
    'SchedulerTick',
    1,
    'Hourly Health Check',
    ['Check https://status.example.com/health and report', 'Analyse the result and alert on issues'],
    { ...ran(15 * MINUTE), cron: '0 * * * *', labels: ['Monitoring'] },
  ),
  automation(
    'PostToolUse',
    0,
    'Build Artifact Logger',
    ['Append "Tool completed: $TOOL_NAME" to ~/tools.log'],
    { ...ran(2 * DAY), matcher: 'Bash' },
  ),
  automation(
    'SessionStart',
    0,
    'Welcome Prompt',
    ['Say hello, and look for pending issues in @tracker that are assigned to me'],
    { ...ran(2 * HOUR), labels: ['Onboarding'] },
  ),
  automation(
    'PostToolUseFailure',
    0,
    'Error Alert',
    ['Send an error notification: $TOOL_NAME failed'],
    ran(DAY, 'allow-all'),
  ),
  automation(
    'SessionStatusChange',
    0,
    'Done after 9 AM (priority)',
    ['Summarise what $SESSION_NAME accomplished'],
    {
      ...ran(10 * MINUTE),
      matcher: '^done$',
      conditions: [
        { condition: 'time', after: '09:00', timezone: SAMPLE_ZONE },
        {
          condition: 'or',
          conditions: [
            { condition: 'state', field: 'labels', contains: 'priority' },
            { condition: 'state', field: 'labels', contains: 'invoices' },
          ],
        },
      ],
    },
  ),
  automation(
    'SchedulerTick',
    2,
    'Morning AI News (Weekdays)',
    ['Run @ai-news and summarise the day’s developments'],
    {
      ...ran(DAY),
      cron: '0 9 * * *',
      timezone: SAMPLE_ZONE,
      conditions: [
        { condition: 'time', weekday: ['mon', 'tue', 'wed', 'thu', 'fri'], timezone: SAMPLE_ZONE },
      ],
      labels: ['Scheduled', 'ai-news'],
    },
  ),
]

/**
 * Runs are numbered in the order of the list and not by time: ex-7, one minute old, is the newest.
 */
let runCount = 0
/**
 * A run counts as a success unless the extra fields say otherwise. Age and duration are both in
 * milliseconds, so an age of 2 * MINUTE gives a timestamp of now - 120000.
 */
const run = (
  automationId: string,
  event: string,
  age: number,
  duration: number,
  more: Partial<ExecutionEntry>,
): ExecutionEntry => ({
  id: `ex-${++runCount}`,
  automationId,
  event,
  status: 'success',
  duration,
  timestamp: now - age,
  ...more,
})
/**
 * Makes the summary from the details, so the two can't disagree. Attempts are named only when
 * given and not 0: the call that failed with 502 ends in "(2 attempts)", the others name none.
 */
const call = (details: WebhookDetails): Partial<ExecutionEntry> => ({
  actionSummary: `Webhook ${details.method} ${details.url}${details.attempts ? ` (${details.attempts} attempts)` : ''}`,
  webhookDetails: details,
})

/**
 * A run carries its own event, which need not be that of its automation: automation-1 has runs
 * under SchedulerTick, SessionStatusChange and LabelAdd, so its history mixes prompts and
 * webhooks. The failed webhook sets its status beside the spread details, which bring no status
 * and so leave it standing.
 */
export const mockExecutions: ExecutionEntry[] = [
  run('automation-1', 'SchedulerTick', 2 * MINUTE, 42, { actionSummary: 'prompt → @weather forecast' }),
  run('automation-4', 'LabelAdd', 5 * MINUTE, 8, { actionSummary: 'echo "[…] Added: urgent"' }),
  run('automation-5', 'SchedulerTick', 15 * MINUTE, 1200, { status: 'error', error: 'Connection refused' }),
  run('automation-3', 'PreToolUse', HOUR, 0, {
    status: 'blocked',
    actionSummary: 'git diff --cached --check',
  }),
  run('automation-1', 'SchedulerTick', DAY, 38, { actionSummary: 'prompt → @weather forecast' }),
  run('automation-6', 'PostToolUse', 2 * DAY, 5, { actionSummary: 'echo "[…] Tool completed: Bash"' }),
  run(
    'automation-1',
    'SessionStatusChange',
    MINUTE,
    45,
    call({
      method: 'POST',
      url: 'http://localhost:8888/status-change',
      statusCode: 200,
      durationMs: 45,
      responseBody: '{"ok":true,"received":"status-change"}',
    }),
  ),
  run('automation-1', 'SessionStatusChange', 10 * MINUTE, 3200, {
    status: 'error',
    ...call({
      method: 'POST',
      url: 'https://hooks.example.com/notify',
      statusCode: 502,
      durationMs: 3200,
      attempts: 2,
      error: 'Bad Gateway',
    }),
  }),
  run(
    'automation-1',
    'LabelAdd',
    30 * MINUTE,
    120,
    call({
      method: 'PUT',
      url: 'https://chat.example.com/services/…/…',
      statusCode: 200,
      durationMs: 120,
      responseBody: 'ok',
    }),
  ),
]
