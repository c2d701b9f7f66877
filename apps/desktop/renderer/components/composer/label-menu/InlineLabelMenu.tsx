/*
 * Draws the rows of the "#" menu: statuses, labels, or a single row for making a new label. What
 * was typed and what fits it come ready from the menu's state; here they become sections for the
 * general inline menu, which handles keys and pointer and hands the picked row to the caller. Each
 * row carries its type, which decides both how it is drawn and what data the caller gets.
 */
import { FEATURE_FLAGS } from '@lumet/shared/config/feature-flags'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { useAtomValue } from 'jotai'
import { Check, Plus } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { LabelIcon } from '@/components/icons/LabelIcon'
import { StatusIcon } from '@/components/icons/StatusIcon'
import { useChat } from '@/contexts/chat-context'
import { useSessionField } from '@/hooks/use-session-field'
import type { LabelMenuItem } from '@/lib/sessions/label-menu-items'
import { getSessionStatusDisplayLabel } from '@/lib/sessions/status-label'
import { InlineMenu, type InlineMenuSection } from '../inline-menu/InlineMenu'
import type { InlineLabelMenuState } from './use-inline-label-menu'

/** What can be picked after a "#"; "new" stands for a label that is yet to be made. */
export type LabelPick =
  | { id: string; type: 'status'; status: StatusConfig }
  | { id: string; type: 'label'; label: LabelMenuItem }
  | { id: 'new'; type: 'new'; name: string }

/**
 * The caller keeps the state, as its text field has to report each change to it; picking is left
 * to the caller too.
 */
export interface InlineLabelMenuProps {
  menu: InlineLabelMenuState
  onPick: (pick: LabelPick) => void
}

export function InlineLabelMenu({ menu, onPick }: InlineLabelMenuProps) {
  const { t } = useTranslation()
  const { isOpen, filter, point, statuses, labels, close } = menu
  if (!isOpen) return null
  // A title only helps to tell two groups apart, so a group that stands alone has none.
  const hasBoth = statuses.length > 0 && labels.length > 0
  // The prefixes keep a status and a label with the same id apart; the menu finds its marked row
  // by id.
  const sections: InlineMenuSection<LabelPick>[] = [
    {
      id: 'statuses',
      title: hasBoth ? t('sessionMenu.status') : undefined,
      items: statuses.map((status) => ({ id: `status:${status.id}`, type: 'status', status })),
    },
    {
      id: 'labels',
      title: hasBoth ? t('sessionMenu.labels') : undefined,
      items: labels.map((label) => ({ id: `label:${label.id}`, type: 'label', label })),
    },
  ]
  const isNothingFound = statuses.length === 0 && labels.length === 0
  // The typed text becomes the name. It has no space here: with one and nothing found, the state
  // is not open and the return above was taken.
  if (isNothingFound && FEATURE_FLAGS.sessionLabelsUi) {
    sections.push({ id: 'new', items: [{ id: 'new', type: 'new', name: filter }] })
  }
  // A changed filter mounts the menu anew, so the mark is on the first row again. Empty sections
  // are dropped, or they would leave groups without rows.
  return (
    <InlineMenu
      key={filter}
      label={t('sessionMenu.status')}
      point={point}
      minWidth={200}
      maxWidth={260}
      sections={sections.filter(({ items }) => items.length > 0)}
      onPick={onPick}
      close={close}
      renderItem={(pick) => <LabelRow pick={pick} />}
    />
  )
}

/**
 * Once status and label are ruled out, only the new one is left for the last return.
 */
function LabelRow({ pick }: { pick: LabelPick }) {
  const { t } = useTranslation()
  if (pick.type === 'status') return <StatusRow status={pick.status} />
  if (pick.type === 'label') {
    return (
      <>
        <LabelIcon label={pick.label.config} size="lg" />
        <span className="truncate">
          <span className="text-muted-foreground">{pick.label.parentPath}</span>
          {pick.label.label}
        </span>
      </>
    )
  }
  return (
    <>
      <Plus className="size-4 shrink-0 text-muted-foreground" />
      <span className="truncate">{t('sidebarMenu.addNewLabel')}</span>
    </>
  )
}

/**
 * A component of its own, so that its hooks run for status rows only and not behind a condition in
 * LabelRow.
 */
function StatusRow({ status }: { status: StatusConfig }) {
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  // The check mark follows the chat's stored status, not the row marked by keys or pointer.
  const isCurrent = useSessionField(useChat().sessionId, 'sessionStatus') === status.id
  return (
    <>
      <StatusIcon status={status} workspaceId={workspaceId} />
      <span className="min-w-0 flex-1 truncate">{getSessionStatusDisplayLabel(status)}</span>
      {isCurrent && <Check className="size-3.5 shrink-0 text-muted-foreground" />}
    </>
  )
}
