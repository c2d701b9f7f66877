/*
 * Shows automations as a selectable list, with a notice above it when loading failed and a message
 * in place of an empty list. The navigation state gives the type to filter by and the automation
 * asked for, and the highlighted row is looked up among the filtered items. A click only
 * navigates; it sets no state here. What a row shows comes from a mapping function that shares the
 * same opener.
 */
import { useAtomValue } from 'jotai'
import { CircleAlert, Webhook } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { automationsAtom, automationsErrorAtom, openAutomationIdAtom } from '@/atoms/automations'
import { automationSelection } from '@/atoms/entity-selection'
import { EmptyEntityList } from '@/components/entity-list/EmptyEntityList'
import { EntityListBadge } from '@/components/entity-list/EntityListBadge'
import { EntityPanel, type EntityPanelItem } from '@/components/entity-list/EntityPanel'
import { Info_Alert } from '@/components/info/Info_Alert'
import { useMinute } from '@/hooks/use-minute'
import {
  findShownAutomation,
  getEventDisplayName,
  listAutomations,
} from '@/lib/automations/automation-events'
import type { AutomationListItem } from '@/lib/automations/automation-item'
import { formatShortRelativeTime } from '@/lib/automations/run-times'
import { navigate, routes } from '@/navigation/navigate'
import { useNavigationState } from '@/navigation/navigation-context'
import { AutomationAvatar } from './AutomationAvatar'
import { AutomationMenu } from './AutomationMenu'
import { BatchAutomationMenu } from './BatchAutomationMenu'

/** The workspace's automations, or those of one type. What ran last stands first. */
export function AutomationsListPanel() {
  const { t } = useTranslation()
  const state = useNavigationState()
  // Under another navigator, the empty object leaves filter and details undefined, so the list is
  // unfiltered and the route asks for no automation.
  const { filter, details } = state.navigator === 'automations' ? state : {}
  const type = filter?.automationType
  const all = useAtomValue(automationsAtom)
  const error = useAtomValue(automationsErrorAtom)
  const openId = useAtomValue(openAutomationIdAtom)
  // The type goes along, so that opening an automation from a filtered list keeps the filter.
  const open = (id: string) => navigate(routes.view.automations({ automationId: id, type }))
  const toPanelItem = usePanelItem(open)
  // The unfiltered list is still needed below: its length tells an empty filter result from a
  // workspace without automations.
  const items = listAutomations(all, type)
  // After an error, the empty state is a bare div, since a failed load doesn't mean that there are
  // no automations. Items that are there stay listed below the notice.
  return (
    <>
      {error && (
        <div className="px-3 pb-2">
          <Info_Alert variant="error" inline icon={<CircleAlert />}>
            <Info_Alert.Title>{t('automations.loadFailed')}</Info_Alert.Title>
            <Info_Alert.Description>{error}</Info_Alert.Description>
          </Info_Alert>
        </div>
      )}
      <EntityPanel
        label={t('sidebar.allAutomations')}
        groups={[{ key: 'all', items }]}
        getId={({ id }) => id}
        selection={automationSelection}
        selectedId={findShownAutomation(items, details?.automationId, openId)?.id ?? null}
        onItemClick={({ id }) => open(id)}
        mapItem={toPanelItem}
        multiSelectMenu={<BatchAutomationMenu />}
        emptyState={error ? <div /> : <NoAutomations areFiltered={all.length > 0} />}
      />
    </>
  )
}

/**
 * Hooks can't be called once per row, so they run here once for the list, and the returned plain
 * function can be called for as many rows as there are.
 */
function usePanelItem(open: (id: string) => void): (automation: AutomationListItem) => EntityPanelItem {
  const { t } = useTranslation()
  const now = useMinute()
  return (automation) => {
    const { id, event, name, enabled, actions, lastExecutedAt } = automation
    // Without a last run this stays falsy, and the row gets no trailing time.
    const time = lastExecutedAt && formatShortRelativeTime(lastExecutedAt, now)
    // Asks whether a type occurs at all, not how often: three prompts and a webhook give one badge
    // of each.
    const has = (type: string) => actions.some((action) => action.type === type)
    // A test started from a row's menu also opens that automation, as its result isn't shown in
    // the list.
    return {
      icon: <AutomationAvatar event={event} size="sm" />,
      title: name,
      isDimmed: !enabled,
      badges: (
        <>
          <EntityListBadge>{getEventDisplayName(event)}</EntityListBadge>
          {has('prompt') && (
            <EntityListBadge colorClass="bg-accent/10 text-accent-text">
              {t('automations.badgePrompt')}
            </EntityListBadge>
          )}
          {has('webhook') && (
            <EntityListBadge colorClass="bg-info/10 text-info-text">
              {t('automations.badgeWebhook')}
            </EntityListBadge>
          )}
        </>
      ),
      trailing: time && <span title={t('automations.lastRan', { time })}>{time}</span>,
      menuContent: <AutomationMenu automation={automation} canSend onTest={() => open(id)} />,
    }
  }
}

function NoAutomations({ areFiltered }: { areFiltered: boolean }) {
  const { t } = useTranslation()
  const title = t('automations.noAutomationsConfigured')
  // Automations of other types exist in this case, so a plain line is enough. The help and the
  // button to add one are kept for a workspace that has none.
  if (areFiltered) return <p className="m-auto p-6 text-sm text-muted-foreground">{title}</p>
  return (
    <EmptyEntityList
      icon={<Webhook />}
      title={title}
      description={t('automations.emptyDescription')}
      helpFeature="automations"
      addLabel={t('automations.addAutomation')}
      addContext="automation-config"
    />
  )
}
