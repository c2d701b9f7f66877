import { lazy, Suspense, useState } from 'react'
import type { EditContextKey } from '@/components/edit-popover/edit-configs'

const SidebarEditPopover = lazy(() => import('./SidebarEditPopover'))

/** The menu that asked for it returns the focus first, which would close it again. */
const AFTER_MENU_MS = 50

export type EntryEditing = ReturnType<typeof useEditPopover>

/** Lets entries open the popover in which the user says what an agent shall change. */
export function useEditPopover() {
  const [shown, setShown] = useState<{ entryId: string; edit: EditContextKey } | null>(null)
  return {
    openFrom: (entryId: string, edit: EditContextKey) => () =>
      void setTimeout(() => setShown({ entryId, edit }), AFTER_MENU_MS),
    /** What hangs from the entry now. */
    drawFor: (entryId: string) =>
      shown?.entryId === entryId && (
        <Suspense>
          <SidebarEditPopover edit={shown.edit} onClose={() => setShown(null)} />
        </Suspense>
      ),
  }
}
