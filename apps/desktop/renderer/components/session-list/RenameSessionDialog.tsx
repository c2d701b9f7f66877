/*
 * Lets the user rename one session, and closes itself when the window's server visit changes while
 * it is open, so that a name is not sent under an id that now means something else.
 */
import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { SessionMeta } from '@/atoms/session-meta'
import { serverVisitAtom } from '@/atoms/window-state'
import { RenameDialog } from '@/components/ui/RenameDialog'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { getSessionTitle } from '@/lib/sessions/session-title'

export interface RenameSessionDialogProps {
  session: SessionMeta
  onClose: () => void
}

export function RenameSessionDialog({ session, onClose }: RenameSessionDialogProps) {
  const { t } = useTranslation()
  const { onRenameSession } = useAppShellContext()
  const visit = useAtomValue(serverVisitAtom)
  // State keeps the value of the first render, while the atom's value moves on; comparing the two
  // tells that the visit has changed.
  const [firstVisit] = useState(visit)
  // The window was on its way to another server, where the id is another chat's.
  const isLeft = visit !== firstVisit
  // Closing changes the parent's state, which must not happen during render. A new onClose from
  // the parent reruns the effect, but does nothing while the visit is the same.
  useEffect(() => {
    if (isLeft) onClose()
  }, [isLeft, onClose])
  return (
    <RenameDialog
      title={t('session.renameSession')}
      placeholder={t('session.enterSessionName')}
      value={session.name || getSessionTitle(session)}
      onSubmit={(name) => onRenameSession(session.id, name)}
      onClose={onClose}
    />
  )
}
