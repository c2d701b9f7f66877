/*
 * Turns the list that is shown now into the heading over it. The hook reads the atoms, so the
 * heading follows a change of the list, the statuses or the labels, and the functions below it
 * work on their arguments alone. Sessions and automations are named after their filter, any other
 * list by a fixed key.
 */
import { FEATURE_FLAGS } from '@lumet/shared/config/feature-flags'
import type { TFunction } from 'i18next'
import { useAtomValue } from 'jotai'
import { useTranslation } from 'react-i18next'
import { labelsAtom, sessionStatusesAtom } from '@/atoms/page-cells'
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { getSessionStatusDisplayLabel } from '@/lib/sessions/status-label'
import { shownListAtom, type ShownList } from '@/navigation/current-view'
import type { SessionFilter } from '@/navigation/navigation-types'

interface ListNames {
  statuses: StatusConfig[]
  labels: LabelConfig[]
}

/**
 * Has no entry for sessions and automations, which getListTitle deals with before it looks here.
 */
const KEYS = {
  sources: 'sidebar.sources',
  dataSources: 'sidebar.dataSources',
  skills: 'sidebar.allSkills',
  skillMarketplace: 'sidebar.skillMarketplace',
  settings: 'sidebar.settings',
  monitoring: 'sidebar.monitoring',
  knowledgeBase: 'sidebar.knowledgeBase',
  dbaDiagnostics: 'sidebar.dbaDiagnostics',
  ontology: 'sidebar.ontology',
}
const AUTOMATION_KEYS = {
  scheduled: 'sidebar.scheduled',
  event: 'sidebar.eventBased',
  agentic: 'sidebar.agentic',
}

/** Stands over the list column. */
export function useListTitle(): string {
  const { t } = useTranslation()
  const names = { statuses: useAtomValue(sessionStatusesAtom), labels: useAtomValue(labelsAtom) }
  return getListTitle(t, useAtomValue(shownListAtom), names)
}

function getListTitle(t: TFunction, state: ShownList, names: ListNames): string {
  if (state.navigator === 'sessions') return getSessionListTitle(t, state.filter, names)
  if (state.navigator === 'automations') {
    return t(state.filter ? AUTOMATION_KEYS[state.filter.automationType] : 'sidebar.allAutomations')
  }
  return t(KEYS[state.navigator])
}

function getSessionListTitle(t: TFunction, filter: SessionFilter, { statuses, labels }: ListNames): string {
  switch (filter.kind) {
    case 'flagged':
    case 'archived':
      // The kind is a part of the key: "flagged" gives sidebar.flagged.
      return t(`sidebar.${filter.kind}`)
    case 'state': {
      // A filter can outlast its status; the title then falls back to that of all sessions.
      const status = statuses.find(({ id }) => id === filter.stateId)
      return status ? getSessionStatusDisplayLabel(status) : t('sidebar.allSessions')
    }
    case 'label':
      if (!FEATURE_FLAGS.sessionLabelsUi) return t('sidebar.allSessions')
      // The general title stands for "__all__", for a label that isn't found and for one with an
      // empty name.
      return (filter.labelId !== '__all__' && findLabel(labels, filter.labelId)?.name) || t('sidebar.labels')
    case 'view':
      return t('sidebar.views')
    default:
      return t('sidebar.allSessions')
  }
}

/**
 * A label without children passes undefined, which becomes an empty list and ends the recursion.
 */
function findLabel(labels: LabelConfig[] = [], id: string): LabelConfig | undefined {
  for (const label of labels) {
    // Goes depth first: a label is checked before its children, and those before its next sibling.
    const found = label.id === id ? label : findLabel(label.children, id)
    if (found) return found
  }
  return undefined
}
