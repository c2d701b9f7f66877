/*
 * Shows the multi-selection panel for resources and offers to send them to another workspace. The
 * button itself sends nothing: it writes the kind, the ids and a label to `resourcesToSendAtom`,
 * for whatever reads that atom.
 */
import { Button } from '@lumet/ui/controls/Button'
import { useAtomValue, useSetAtom } from 'jotai'
import { Send } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { EntitySelection } from '@/atoms/entity-selection'
import { resourcesToSendAtom, workspacesAtom, type ResourceKind } from '@/atoms/window-state'
import { MultiSelectPanel } from './MultiSelectPanel'

export interface ResourceMultiSelectPanelProps {
  kind: ResourceKind
  selection: EntitySelection
}

/** Several sources, skills or automations are selected. */
export function ResourceMultiSelectPanel({ kind, selection }: ResourceMultiSelectPanelProps) {
  const { t } = useTranslation()
  const ids = [...selection.useSelectedIds()]
  // A single workspace leaves nowhere else to send to, so the button needs at least two.
  const hasOthers = useAtomValue(workspacesAtom).length > 1
  const send = useSetAtom(resourcesToSendAtom)
  const label = t(`sendResources.count.${kind}`, { count: ids.length })
  return (
    <MultiSelectPanel kind={kind} count={ids.length}>
      {hasOthers && (
        <Button variant="outline" type="button" onClick={() => send({ kind, ids, label })}>
          <Send /> {t('sessionMenu.sendToWorkspace')}
        </Button>
      )}
    </MultiSelectPanel>
  )
}
