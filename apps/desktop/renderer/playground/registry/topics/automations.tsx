/*
 * Builds the playground entries for the automation components, pairing each component, or a small
 * host around it, with a wrapper and sample props. The hosts supply state that the components
 * would otherwise lack. The list and the info page go through shared jotai atoms, which
 * MockAutomations fills and changes; the card and the cron builder keep their edits in local
 * state. Variants are put together once, when the module loads, from mockAutomations and
 * mockExecutions. Their objects thus keep the same identity between renders, and the hosts rely on
 * that to tell a new variant from a mere re-render.
 */
import { useAtom, useSetAtom } from 'jotai'
import { useEffect, useState, type ReactNode } from 'react'
import { automationsAtom, automationTestsAtom } from '@/atoms/automations'
import { AutomationAvatar } from '@/components/automations/AutomationAvatar'
import { AutomationCard } from '@/playground/parts/automations/AutomationCard'
import { AutomationEventTimeline } from '@/components/automations/AutomationEventTimeline'
import { AutomationsListPanel } from '@/components/automations/AutomationsListPanel'
import { AutomationTestPanel } from '@/components/automations/AutomationTestPanel'
import { CronBuilder } from '@/playground/parts/automations/CronBuilder'
import { AppShellProvider, useAppShellContext } from '@/contexts/app-shell-context'
import { getEventDisplayName } from '@/lib/automations/automation-events'
import type { AutomationListItem } from '@/lib/automations/automation-item'
import type { ExecutionEntry, TestResult } from '@/lib/automations/execution-entries'
import { NavigationContext, useNavigation } from '@/navigation/navigation-context'
import { AutomationInfoPage } from '@/pages/AutomationInfoPage'
import { mockAutomations, mockExecutions, SAMPLE_ZONE } from '../../mock-automations'
import { log } from '../../mock-log'
import { PlaygroundAppShellProvider } from '../../PlaygroundAppShellProvider'
import { entry } from '../entry'

/** Lets menus change the shown automations, as the app's do. */
function MockAutomations({ list, children }: { list: AutomationListItem[]; children: ReactNode }) {
  const shell = useAppShellContext()
  const setList = useSetAtom(automationsAtom)
  const setTests = useSetAtom(automationTestsAtom)
  // Runs after the render is committed, so on first mount the children render once with whatever
  // the atom held before. A new array identity writes the atom again and drops the toggles and
  // deletions made meanwhile, so callers must pass an array that stays the same between renders.
  useEffect(() => setList(list), [list, setList])
  // Spreads the surrounding shell's automations first, so toggle, askToDelete and test are
  // replaced while the other members still come from the wrapper.
  const automations = {
    ...shell.automations,
    // Works on the items held at the moment of the call and copies just the one that matches; an
    // unknown id leaves every item as it was.
    toggle: (id: string) =>
      setList((items) => items.map((item) => (item.id === id ? { ...item, enabled: !item.enabled } : item))),
    askToDelete: (ids: string[]) => setList((items) => items.filter(({ id }) => !ids.includes(id))),
    // Plays a test without running anything: the state goes to 'running' and, after 1500 ms, to
    // 'success' with a fixed duration of 42, which is not the time waited. The info page host
    // picks the result out by this id.
    async test(id: string) {
      log('[Playground] Test automation:', id)
      setTests({ [id]: { state: 'running' } })
      await new Promise((resolve) => setTimeout(resolve, 1500))
      setTests({ [id]: { state: 'success', duration: 42 } })
    },
  }
  return <AppShellProvider value={{ ...shell, automations }}>{children}</AppShellProvider>
}

interface ListProps {
  automations: AutomationListItem[]
  selectedAutomationId?: string
}

/**
 * The panel gets no props here: its selection comes from the navigation context built below, and
 * its rows from the atom that MockAutomations fills.
 */
function AutomationsListPanelPlayground({ automations, selectedAutomationId }: ListProps) {
  const navigation = useNavigation()
  // An empty id counts as no selection, the same as a missing one. 'automation-2' gives { type:
  // 'automation', automationId: 'automation-2' }; the id is not checked against the list.
  const details = selectedAutomationId
    ? { type: 'automation' as const, automationId: selectedAutomationId }
    : null
  return (
    <NavigationContext value={{ ...navigation, navigationState: { navigator: 'automations', details } }}>
      <MockAutomations list={automations}>
        <AutomationsListPanel />
      </MockAutomations>
    </NavigationContext>
  )
}

/**
 * The executions go to the page as given, so whoever builds the props decides whether they belong
 * to the automation.
 */
interface InfoProps {
  automation: AutomationListItem
  executions: ExecutionEntry[]
}

/**
 * Reads back what MockAutomations wrote, so that a toggle shows on the page: the action changes
 * the atom, this component renders again, and the page gets the changed item. Test results come
 * back the same way through automationTestsAtom.
 */
function AutomationInfoPagePlayground({ automation, executions }: InfoProps) {
  const [list] = useAtom(automationsAtom)
  const [tests] = useAtom(automationTestsAtom)
  // Keeps the one-item array in state for the sake of its identity. A literal [automation] in the
  // JSX would be new on each render, and the effect in MockAutomations would write the atom,
  // render this component again and so go on without end.
  const [shown, setShown] = useState([automation])
  // Setting state while rendering makes React render this component again at once, before its
  // children. The comparison ends that, as shown[0] is the new automation on the second pass.
  if (shown[0] !== automation) setShown([automation])
  // The fallback to the given automation covers the first render, when the effect has not yet
  // filled the atom, and the time after a deletion, when find gives undefined.
  return (
    <MockAutomations list={shown}>
      <AutomationInfoPage
        automation={list.find(({ id }) => id === automation.id) ?? automation}
        executions={executions}
        testResult={tests[automation.id]}
      />
    </MockAutomations>
  )
}

interface CardProps {
  automation: AutomationListItem
  defaultExpanded?: boolean
}

/**
 * Works without the atoms: the toggle lives in local state, and a test is just logged, with no
 * result handed to the card.
 */
function AutomationCardPlayground({ automation, defaultExpanded }: CardProps) {
  // Stores the toggle together with the automation it was made on, so no effect is needed to reset
  // it. If the first automation was switched off and the third is then passed in, `of` no longer
  // matches and the third one's own value is shown.
  const [{ enabled, of }, setEnabled] = useState({ enabled: automation.enabled, of: automation })
  // The key changes with the automation or with defaultExpanded, which remounts the card so that
  // any state it keeps inside starts afresh.
  return (
    <AutomationCard
      key={`${automation.id} ${defaultExpanded}`}
      automation={{ ...automation, enabled: of === automation ? enabled : automation.enabled }}
      defaultExpanded={defaultExpanded}
      onToggleEnabled={(isEnabled) => setEnabled({ enabled: isEnabled, of: automation })}
      onTest={() => log('[Playground] Test automation:', automation.id)}
    />
  )
}

function CronBuilderPlayground({ initialValue, timezone }: { initialValue: string; timezone?: string }) {
  // The same pairing as in the card, but `of` is a string here and is compared by value. An edit
  // of '0 9 * * 1-5' is dropped once a different initialValue arrives, while a change of timezone
  // alone keeps it.
  const [{ value, of }, setValue] = useState({ value: initialValue, of: initialValue })
  return (
    <CronBuilder
      value={of === initialValue ? value : initialValue}
      timezone={timezone}
      onChange={(next) => setValue({ value: next, of: initialValue })}
    />
  )
}

/**
 * Four groups of 6, 5, 6 and 4 names, 21 in all. The gallery uses each name as a React key, so
 * none may appear twice.
 */
const EVENTS = [
  ...['SchedulerTick', 'LabelAdd', 'LabelRemove', 'LabelConfigChange', 'PermissionModeChange', 'FlagChange'],
  ...['TodoStateChange', 'SessionStatusChange', 'PreToolUse', 'PostToolUse', 'PostToolUseFailure'],
  ...['Notification', 'UserPromptSubmit', 'SessionStart', 'SessionEnd', 'Stop', 'SubagentStart'],
  ...['SubagentStop', 'PreCompact', 'PermissionRequest', 'Setup'],
]

/**
 * The first row holds the event fixed so that just the size differs. In the grid below, min-w-0
 * lets a cell shrink under the width of its text, without which truncate would not cut long names.
 */
function AutomationAvatarGallery() {
  return (
    <div className="flex flex-col gap-4 text-sm">
      <h3 className="font-medium">Sizes</h3>
      <div className="flex items-end gap-6">
        {(['xs', 'sm', 'md', 'lg'] as const).map((size) => (
          <div key={size} className="grid justify-items-center gap-1">
            <AutomationAvatar event="SchedulerTick" size={size} />
            {size}
          </div>
        ))}
      </div>
      <h3 className="font-medium">All Events</h3>
      <div className="grid grid-cols-4 gap-3">
        {EVENTS.map((event) => (
          <div key={event} className="flex min-w-0 items-center gap-2">
            <AutomationAvatar event={event} />
            <span className="truncate">{getEventDisplayName(event)}</span>
          </div>
        ))}
      </div>
    </div>
  )
}

/**
 * For the entries with layout 'top'; those with layout 'full' use the bare provider and get no
 * padding.
 */
function PaddedWrapper({ children }: { children: ReactNode }) {
  return (
    <PlaygroundAppShellProvider>
      <div className="w-full p-6">{children}</div>
    </PlaygroundAppShellProvider>
  )
}

/**
 * Counts from 1, so find(1) is mockAutomations[0]. The ! only quiets the type checker: a number
 * past the end gives undefined, and runsOf would then throw while the module loads, since it
 * destructures id.
 */
const find = (number: number) => mockAutomations[number - 1]!
/**
 * Keeps the order of mockExecutions and gives an empty array for an automation without runs.
 */
const runsOf = ({ id }: AutomationListItem) =>
  mockExecutions.filter(({ automationId }) => automationId === id)
/**
 * Pairs an automation with its own runs alone, in contrast to 'With Full History', which is
 * written out by hand to pass all of them.
 */
const page = (name: string, description: string, number: number) => ({
  name,
  description,
  props: { automation: find(number), executions: runsOf(find(number)) },
})
const card = (name: string, description: string, number: number, defaultExpanded = true) => ({
  name,
  description,
  props: { automation: find(number), defaultExpanded },
})
/**
 * Leaves the timezone key out altogether when none is given, as in 'Every Minute'. Spreading
 * undefined adds nothing, whereas timezone: undefined would be a real key that overwrites an
 * earlier value when props are spread together.
 */
const schedule = (name: string, description: string, initialValue: string, timezone?: string) => ({
  name,
  description,
  props: { initialValue, ...(timezone && { timezone }) },
})
const test = (name: string, description: string, result: TestResult) => ({
  name,
  description,
  props: { result },
})
/**
 * Runs that carry webhookDetails, whatever their status; the retry variant narrows them to those
 * that failed.
 */
const calls = mockExecutions.filter(({ webhookDetails }) => webhookDetails)

/**
 * The map in 'Mixed Enabled/Disabled' runs once, here, and makes copies: the first, third, fifth
 * and so on are enabled, those between are disabled, and mockAutomations itself stays unchanged.
 */
export const automationComponents = [
  entry({
    id: 'automations-list-panel',
    name: 'AutomationsListPanel',
    category: 'Automations',
    description: 'Navigator panel with automation list, filters, and contextual actions',
    component: AutomationsListPanelPlayground,
    layout: 'full',
    wrapper: PlaygroundAppShellProvider,
    props: [
      {
        name: 'selectedAutomationId',
        description: 'Currently selected automation ID',
        control: { type: 'string', placeholder: 'e.g., automation-1' },
        defaultValue: '',
      },
    ],
    variants: [
      {
        name: 'Default (All)',
        props: { automations: mockAutomations, selectedAutomationId: 'automation-1' },
      },
      { name: 'Empty State', description: 'No automations configured', props: { automations: [] } },
      {
        name: 'Few Items (3)',
        description: 'Small list without scrolling',
        props: { automations: mockAutomations.slice(0, 3) },
      },
      {
        name: 'With Selection',
        description: 'Second automation selected',
        props: { automations: mockAutomations, selectedAutomationId: 'automation-2' },
      },
      {
        name: 'Mixed Enabled/Disabled',
        description: 'Shows disabled automations dimmed',
        props: { automations: mockAutomations.map((item, i) => ({ ...item, enabled: i % 2 === 0 })) },
      },
    ],
    // The object is new on each call but the array inside is the same one, so the effect in
    // MockAutomations does not reset the list.
    mockData: () => ({ automations: mockAutomations }),
  }),
  entry({
    id: 'automation-info-page',
    name: 'AutomationInfoPage',
    category: 'Automations',
    description: 'Detail view using Info_Page with When/Then/Settings sections',
    component: AutomationInfoPagePlayground,
    layout: 'full',
    wrapper: PlaygroundAppShellProvider,
    variants: [
      page('Scheduled', 'Recurring schedule with timezone and upcoming runs', 1),
      page('Label Event', 'Triggered when a label is added, with filter and prompt', 2),
      page(
        'Before Tool Runs (Disabled)',
        'Pre-tool automation with filter, showing disabled state warning',
        3,
      ),
      page('Multiple Prompts', 'Automation with multiple prompt actions', 5),
      page('Session Start', 'Prompt automation with @mentions and labels', 7),
      page('Error Handler', 'Runs when a tool fails', 8),
      page(
        'With Conditions (Status + State)',
        'SessionStatusChange with time and state conditions (If section visible)',
        9,
      ),
      page('With Conditions (Weekday)', 'SchedulerTick with weekday time condition (If section visible)', 10),
      { name: 'With Full History', props: { automation: find(1), executions: mockExecutions } },
    ],
    // Passes the executions of other automations too, unlike the variants made by page.
    mockData: () => ({ automation: find(1), executions: mockExecutions }),
  }),
  entry({
    id: 'automation-card',
    name: 'AutomationCard',
    category: 'Automations',
    description: 'Expandable inline row with trigger/action preview',
    component: AutomationCardPlayground,
    layout: 'top',
    wrapper: PaddedWrapper,
    props: [
      {
        name: 'defaultExpanded',
        description: 'Start expanded',
        control: { type: 'boolean' },
        defaultValue: false,
      },
    ],
    variants: [
      card('Collapsed', 'Default collapsed state', 1, false),
      card('Expanded', 'Expanded with trigger and action details', 1),
      card('Disabled', 'Disabled automation (dimmed)', 3),
      card('Event-triggered', 'Automation triggered by an event', 2),
      card('Multiple Prompts', 'Automation with multiple prompt actions', 5),
    ],
    // The same object as in 'Collapsed' and 'Expanded', so a toggle carries over between these
    // while the host stays mounted.
    mockData: () => ({ automation: find(1) }),
  }),
  entry({
    id: 'cron-builder',
    name: 'CronBuilder',
    category: 'Automations',
    description: 'Visual schedule builder with common presets and custom timing',
    component: CronBuilderPlayground,
    layout: 'top',
    wrapper: PaddedWrapper,
    props: [
      {
        name: 'timezone',
        description: 'IANA timezone',
        control: { type: 'string', placeholder: `e.g., ${SAMPLE_ZONE}` },
        defaultValue: SAMPLE_ZONE,
      },
    ],
    variants: [
      schedule('Weekdays at 9am', 'Common work schedule', '0 9 * * 1-5', SAMPLE_ZONE),
      schedule('Every 15 Minutes', 'High-frequency schedule', '*/15 * * * *', 'UTC'),
      schedule('Daily at Midnight', 'Nightly batch job', '0 0 * * *', 'America/New_York'),
      schedule('Monthly on 1st', 'Monthly report schedule', '30 14 1 * *', 'Europe/London'),
      schedule('Every Minute', 'Maximum frequency', '* * * * *'),
    ],
    // Means minute 0 of hour 9 from Monday to Friday, the same expression as in the first variant
    // but without a timezone.
    mockData: () => ({ initialValue: '0 9 * * 1-5' }),
  }),
  entry({
    id: 'automation-avatar',
    name: 'AutomationAvatar',
    category: 'Automations',
    description: 'Event-categorized icons with size and color variants',
    component: AutomationAvatarGallery,
    layout: 'top',
    wrapper: PaddedWrapper,
  }),
  entry({
    id: 'automation-test-panel',
    name: 'AutomationTestPanel',
    category: 'Automations',
    description: 'Test execution result states (success, error, running)',
    component: AutomationTestPanel,
    layout: 'top',
    wrapper: PaddedWrapper,
    variants: [
      test('Running', 'Test in progress with spinner', { state: 'running' }),
      test('Success', 'Successful test with duration', { state: 'success', duration: 42 }),
      test('Error', 'Failed test with stderr', {
        state: 'error',
        stderr: 'Failed to create session: Connection refused',
        duration: 1200,
      }),
    ],
    // Here as const keeps 'success' a literal type, where plain inference would widen it to
    // string.
    mockData: () => ({ result: { state: 'success' as const, duration: 42 } }),
  }),
  entry({
    id: 'automation-event-timeline',
    name: 'AutomationEventTimeline',
    category: 'Automations',
    description: 'Execution history with status, time, event, and duration',
    component: AutomationEventTimeline,
    layout: 'top',
    wrapper: PaddedWrapper,
    variants: [
      {
        name: 'Mixed Results',
        description: 'Success, error, and blocked entries (prompt + webhook)',
        props: { entries: mockExecutions },
      },
      {
        name: 'Webhook Only',
        description: 'Webhook entries with expandable details (click to expand)',
        props: { entries: calls },
      },
      {
        name: 'Webhook Error with Retry',
        description: 'Failed webhook with retry button and expandable details',
        props: {
          entries: calls.filter(({ status }) => status === 'error'),
          // Just logs, so the entry keeps its error status after a replay. No other variant passes
          // this callback.
          onReplay: (id: string, event: string) => log('[Playground] Replay:', id, event),
        },
      },
      {
        name: 'All Success',
        description: 'All executions successful',
        props: {
          entries: mockExecutions
            .filter(({ status }) => status === 'success')
            .map((run, i) => ({ ...run, id: `success-${i}` })),
        },
      },
      { name: 'Empty', description: 'No executions yet', props: { entries: [] } },
    ],
    // Uses the mock ids as they are, whereas 'All Success' numbers its copies success-0, success-1
    // and so on after filtering.
    mockData: () => ({ entries: mockExecutions }),
  }),
]
