import { useAtomValue } from 'jotai'
import { useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { ConfirmDialog } from '@/components/ui/ConfirmDialog'

export interface Deletion<Item> {
  askToDelete: (item: Item) => void
  /** To be drawn beside what asks. */
  question: ReactNode
}

/** For what takes a folder with it that somebody wrote: the user is asked first. */
export function useDeletionQuestion<Item>(
  questionKey: string,
  nameOf: (item: Item) => string,
  onConfirm: (item: Item) => void,
): Deletion<Item> {
  const { t } = useTranslation()
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const [asked, setAsked] = useState<{ item: Item; workspaceId: string | null }>()
  const close = () => setAsked(undefined)
  return {
    askToDelete: (item) => setAsked({ item, workspaceId }),
    // The next workspace may have one of the same name.
    question: asked?.workspaceId === workspaceId && (
      <ConfirmDialog
        open
        question={t(questionKey, { name: nameOf(asked.item) })}
        action={t('common.delete')}
        onCancel={close}
        onConfirm={() => {
          close()
          onConfirm(asked.item)
        }}
      />
    ),
  }
}
