/*
 * Waits for the page event that asks for a new label and opens an edit popover at the coordinates
 * it carries. The event's data is the only local state: it is there while the popover is open and
 * cleared when that closes.
 */
import { useAtomValue } from 'jotai'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { workspaceFolderAtom } from '@/atoms/window-state'
import { getEditConfig } from '@/components/edit-popover/edit-configs'
import { EditPopover } from '@/components/edit-popover/EditPopover'
import { usePageEvent } from '@/hooks/use-page-event'
import type { PageEvents } from '@/lib/page-events'

/** Has an agent make a label that a composer asked for in vain. */
export function AddLabelPopover() {
  const { t } = useTranslation()
  const folder = useAtomValue(workspaceFolderAtom)
  const [wanted, setWanted] = useState<PageEvents['lumet:add-label']>()
  usePageEvent('lumet:add-label', setWanted)
  // An event that comes before the folder is known is kept, and the popover opens once there is
  // one.
  if (!wanted || !folder) return null
  return (
    <EditPopover
      {...getEditConfig('add-label', folder, t)}
      isAddition
      defaultValue={wanted.name && t('labels.addNewLabel', { prefill: wanted.name })}
      trigger={<span className="fixed size-0" style={{ left: wanted.x, top: wanted.y }} />}
      side="top"
      align="start"
      open
      onOpenChange={() => setWanted(undefined)}
    />
  )
}
