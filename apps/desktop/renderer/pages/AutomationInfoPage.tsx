/*
 * Shows one automation at a time: when it runs, under which conditions, what it then does, its
 * settings and its latest runs. The page component settles which automation that is from the list,
 * the navigation state and a shared atom, and writes the result back to that atom. A keyed wrapper
 * below it adds the live data, namely runs, test result and replay. The view below that gets these
 * as props and works out the coming runs once, for its warning as well as for the table of times.
 * With several automations selected, a panel for the selection takes the place of all this.
 */
import { FEATURE_FLAGS } from '@lumet/shared/config/feature-flags'
import { serverTimeZone } from '@lumet/ui/lib/server-clock'
import { useAtom, useAtomValue } from 'jotai'
import { CircleAlert, CirclePause } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { automationsAtom, automationTestsAtom, openAutomationIdAtom } from '@/atoms/automations'
import { automationSelection } from '@/atoms/entity-selection'
import { workspaceFolderAtom } from '@/atoms/window-state'
import { AutomationActionRow } from '@/components/automations/AutomationActionRow'
import { AutomationAvatar } from '@/components/automations/AutomationAvatar'
import { AutomationEventTimeline } from '@/components/automations/AutomationEventTimeline'
import { AutomationMenu } from '@/components/automations/AutomationMenu'
import { AutomationTestPanel } from '@/components/automations/AutomationTestPanel'
import { PhaseBadge } from '@/components/automations/PhaseBadge'
import { toRawText } from '@/components/automations/raw-automation'
import { useAutomationRuns } from '@/components/automations/use-automation-runs'
import { SectionEdit } from '@/components/edit-popover/SectionEdit'
import { ResourceMultiSelectPanel } from '@/components/entity-list/ResourceMultiSelectPanel'
import { Info_Alert } from '@/components/info/Info_Alert'
import { Info_Badge } from '@/components/info/Info_Badge'
import { Info_Markdown } from '@/components/info/Info_Markdown'
import { Info_Page } from '@/components/info/Info_Page'
import { Info_Section } from '@/components/info/Info_Section'
import { Info_Table } from '@/components/info/Info_Table'
import { useAppShellContext } from '@/contexts/app-shell-context'
import {
  findShownAutomation,
  getEventDisplayName,
  listAutomations,
} from '@/lib/automations/automation-events'
import type { AutomationListItem } from '@/lib/automations/automation-item'
import { flattenConditions } from '@/lib/automations/describe-conditions'
import { describeCron } from '@/lib/automations/describe-cron'
import type { ExecutionEntry, TestResult } from '@/lib/automations/execution-entries'
import { listNextRuns } from '@/lib/automations/list-next-runs'
import { formatRuns } from '@/lib/automations/run-times'
import { summariseAutomation } from '@/lib/automations/summarise-automation'
import type { AutomationsNavigationState } from '@/navigation/navigation-types'

/**
 * All hooks stand before the two early returns, as React needs the same hooks in each render. So
 * the shared atom is kept up to date even while the multi-select panel is shown.
 */
export function AutomationsPage({ state: { details, filter } }: { state: AutomationsNavigationState }) {
  const { t } = useTranslation()
  const isMultiSelectActive = automationSelection.useIsMultiSelectActive()
  const listed = listAutomations(useAtomValue(automationsAtom), filter?.automationType)
  const [openId, setOpenId] = useAtom(openAutomationIdAtom)
  // The atom is read here and written by the effect below, so this is a loop that must come to
  // rest: asked again with the id it has just chosen, the search has to give the same automation,
  // or the effect would run anew each time.
  const automation = findShownAutomation(listed, details?.automationId, openId)
  const id = automation?.id
  // Clears the id when the page goes away, so that nobody takes an automation for open that isn't.
  // On a change from id 7 to 9 the cleanup runs first: the atom goes from 7 to undefined to 9.
  // With nothing to show, the id is undefined as well.
  useEffect(() => {
    setOpenId(id)
    return () => setOpenId(undefined)
  }, [id, setOpenId])
  if (isMultiSelectActive) {
    return <ResourceMultiSelectPanel kind="automation" selection={automationSelection} />
  }
  if (!automation) return <Info_Page empty={t('automations.noAutomationsConfigured')}>{null}</Info_Page>
  // The key mounts the wrapper anew for another automation. Without it, a replay still under way
  // for the old one would keep the new one's replay disabled.
  return <ShownAutomation key={automation.id} automation={automation} />
}

function ShownAutomation({ automation }: { automation: AutomationListItem }) {
  const { automations } = useAppShellContext()
  const { runs, reload } = useAutomationRuns(automation.id)
  const [isReplaying, setReplaying] = useState(false)
  const replay = async (id: string, event: string) => {
    // Set before the call goes out, since this state is what takes the handler away from the view
    // below.
    setReplaying(true)
    await automations.replay(id, event)
    setReplaying(false)
    // Only after the replay has ended can its run be among those that are read. Nobody waits for
    // the reading, so replay is offered again before the list is renewed.
    void reload()
  }
  // The test results are kept by automation id. One that has no result gives undefined, and the
  // view then leaves out the test panel.
  return (
    <AutomationInfoPage
      automation={automation}
      executions={runs}
      testResult={useAtomValue(automationTestsAtom)[automation.id]}
      // A second press would call the webhooks twice.
      onReplay={isReplaying ? undefined : (...run) => void replay(...run)}
    />
  )
}

export interface AutomationInfoPageProps {
  automation: AutomationListItem
  /**
   * Left out, it counts as an empty list: the timeline gets no entries, and the section has no
   * line that counts the runs.
   */
  executions?: ExecutionEntry[]
  testResult?: TestResult
  onReplay?: (automationId: string, event: string) => void
}

/** When an automation runs, what it does then, and how it went the last times. */
export function AutomationInfoPage(props: AutomationInfoPageProps) {
  const { automation, executions = [], testResult, onReplay } = props
  const { event, name, enabled, problem, conditions = [], actions, labels } = automation
  const { t } = useTranslation()
  const folder = useAtomValue(workspaceFolderAtom)
  // Without a workspace folder this gives no element, so the sections have no edit button. The
  // entry tells the editor which automation is meant. JSON.stringify puts the name in quotes and
  // escapes those within it: Say "hi" becomes "Say \"hi\"", so the name's end stays clear.
  const edit = (section: string) =>
    folder && (
      <SectionEdit
        context="automation-config"
        folder={folder}
        of={section}
        entry={`The automation ${JSON.stringify(name)} (${event}, id ${automation.id})`}
      />
    )
  // One flag rules both the row of labels and the raw text at the end, so that the two agree.
  const hasLabels = FEATURE_FLAGS.sessionLabelsUi
  // At most three are asked for. A paused automation gets none, so the table promises no time at
  // which nothing would happen.
  const nextRuns = enabled ? listNextRuns(automation, 3) : []
  // Also true of a paused schedule, whose list is empty by the line above. That is why the warning
  // tests for enabled first: paused, only the pause notice shows. Other events have no times to
  // list, so an empty list says nothing about them.
  const isNeverDue = event === 'SchedulerTick' && nextRuns.length === 0
  // A problem that the automation brings along replaces the general text of the warning, under the
  // same title. Without a permission mode, the access level reads as 'safe'. The raw text is
  // fenced with four backticks, so that three of them inside it don't end the block.
  return (
    <Info_Page>
      <Info_Page.Header title={name} titleMenu={<AutomationMenu automation={automation} />} />
      <Info_Page.Content>
        <Info_Page.Hero
          avatar={<AutomationAvatar event={event} fluid />}
          title={name}
          tagline={summariseAutomation(automation)}
        />
        {!enabled && (
          <Info_Alert icon={<CirclePause />}>
            <Info_Alert.Title>{t('automations.pausedTitle')}</Info_Alert.Title>
            <Info_Alert.Description>{t('automations.pausedDescription')}</Info_Alert.Description>
          </Info_Alert>
        )}
        {enabled && (problem || isNeverDue) && (
          <Info_Alert icon={<CircleAlert />}>
            <Info_Alert.Title>{t('automations.neverDueTitle')}</Info_Alert.Title>
            <Info_Alert.Description>{problem ?? t('automations.neverDueDescription')}</Info_Alert.Description>
          </Info_Alert>
        )}
        <Info_Section
          title={t('automations.sectionWhen')}
          description={t('automations.sectionWhenDescription')}
          actions={edit(t('automations.sectionWhen'))}
        >
          <WhenTable automation={automation} nextRuns={nextRuns} />
        </Info_Section>
        {conditions.length > 0 && (
          <Info_Section
            title={t('automations.sectionIf')}
            description={t('automations.sectionIfDescription')}
            actions={edit(t('automations.sectionIf'))}
          >
            <Info_Table>
              {flattenConditions(conditions).map(({ label, description }, i) => (
                <Info_Table.Row key={i} label={label} value={description} />
              ))}
            </Info_Table>
          </Info_Section>
        )}
        <Info_Section
          title={t('automations.sectionThen')}
          description={t('automations.sectionThenDescription', { count: actions.length })}
          actions={edit(t('automations.sectionThen'))}
        >
          <ol className="divide-y divide-border/60">
            {actions.map((action, i) => (
              <AutomationActionRow key={i} action={action} index={i} />
            ))}
          </ol>
        </Info_Section>
        {testResult && <AutomationTestPanel result={testResult} />}
        <Info_Section
          title={t('automations.sectionSettings')}
          actions={edit(t('automations.sectionSettings'))}
        >
          <Info_Table>
            <Info_Table.Row
              label={t('automations.labelAccessLevel')}
              value={t(`automations.access.${automation.permissionMode ?? 'safe'}`)}
            />
            <Info_Table.Row label={t('automations.labelStatus')}>
              <Info_Badge color={enabled ? 'success' : 'muted'}>
                {t(enabled ? 'automations.statusActive' : 'automations.statusDisabled')}
              </Info_Badge>
            </Info_Table.Row>
            {hasLabels && labels && labels.length > 0 && (
              <Info_Table.Row label={t('automations.labelLabels')}>
                <span className="flex flex-wrap gap-1">
                  {labels.map((label) => (
                    <Info_Badge key={label} color="muted">
                      {label}
                    </Info_Badge>
                  ))}
                </span>
              </Info_Table.Row>
            )}
          </Info_Table>
        </Info_Section>
        <Info_Section
          title={t('automations.sectionRecentActivity')}
          description={
            executions.length > 0 ? t('automations.lastNRuns', { count: executions.length }) : undefined
          }
        >
          <AutomationEventTimeline entries={executions} onReplay={onReplay} />
        </Info_Section>
        <Info_Section title={t('automations.sectionRawConfig')}>
          <Info_Markdown maxHeight={300} fullscreen>
            {`\`\`\`\`json\n${toRawText(automation, hasLabels)}\n\`\`\`\``}
          </Info_Markdown>
        </Info_Section>
      </Info_Page.Content>
    </Info_Page>
  )
}

interface WhenTableProps {
  automation: AutomationListItem
  /**
   * Handed down, not worked out again, so that the table can't contradict the page's warning.
   * Empty when paused or never due.
   */
  nextRuns: Date[]
}

/**
 * The schedule's rows depend on the cron expression, not on the event's name. Without one, the
 * times that were handed in are not shown.
 */
function WhenTable({ automation, nextRuns }: WhenTableProps) {
  const { event, matcher, cron } = automation
  const { t } = useTranslation()
  return (
    <Info_Table>
      <Info_Table.Row label={t('automations.labelEvent')}>
        <Info_Badge>{getEventDisplayName(event)}</Info_Badge>
      </Info_Table.Row>
      <Info_Table.Row label={t('automations.labelTiming')}>
        <PhaseBadge event={event} />
      </Info_Table.Row>
      {matcher && (
        <Info_Table.Row label={t('automations.labelOnlyWhenMatching')}>
          <code className="font-mono text-xs">{matcher}</code>
        </Info_Table.Row>
      )}
      {cron && <ScheduleRows cron={cron} timezone={automation.timezone} nextRuns={nextRuns} />}
    </Info_Table>
  )
}

interface ScheduleRowsProps {
  cron: string
  /**
   * Undefined when the automation names no zone of its own.
   */
  timezone?: string
  nextRuns: Date[]
}

function ScheduleRows({ cron, timezone, nextRuns }: ScheduleRowsProps) {
  const { t } = useTranslation()
  // The times and the label share this zone. With no zone set and a server in Europe/Berlin, the
  // runs are written in Berlin time, and the last row shows the default's name followed by
  // (Europe/Berlin). A zone of its own is shown as it stands.
  const zone = timezone ?? serverTimeZone()
  // Each text is also the key of its list item, so no two may be alike. An empty list drops the
  // whole row.
  const runs = formatRuns(nextRuns, zone)
  return (
    <>
      <Info_Table.Row label={t('automations.labelRepeats')} value={describeCron(cron)} />
      <Info_Table.Row label={t('automations.labelScheduleExpression')}>
        <code className="font-mono text-xs">{cron}</code>
      </Info_Table.Row>
      {runs.length > 0 && (
        <Info_Table.Row label={t('automations.labelNextRuns')}>
          <ul className="tabular-nums">
            {runs.map((run) => (
              <li key={run}>{run}</li>
            ))}
          </ul>
        </Info_Table.Row>
      )}
      <Info_Table.Row
        label={t('automations.labelTimezone')}
        value={timezone ?? `${t('automations.systemDefault')} (${zone})`}
      />
    </>
  )
}
