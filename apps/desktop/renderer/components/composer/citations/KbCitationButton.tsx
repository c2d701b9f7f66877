/*
 * Shows a badge with the number of passages pinned to the chat, and opens the dialog for them. The
 * count comes from the atom of this session, so it follows changes made elsewhere. The dialog's
 * content is mounted only while open, and its own state goes with it on closing.
 */
import { Dialog } from '@lumet/ui/controls/Dialog'
import { useAtomValue } from 'jotai'
import { BookOpen } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { kbCitationsAtomFamily } from '@/atoms/kb-citations'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useChat } from '@/contexts/chat-context'
import { FreeFormInputContextBadge } from '../toolbar/ContextBadge'
import { KbCitationDialog } from './KbCitationDialog'
import { useKbSearch } from './use-kb-search'

/** Pins passages of the knowledge base to the chat, and says how many there are. */
export function KbCitationButton() {
  const { t } = useTranslation()
  const { sessionId } = useChat()
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const { length: count } = useAtomValue(kbCitationsAtomFamily(sessionId))
  const [isOpen, setOpen] = useState(false)
  // Kept here and not in the dialog, so that what the hook holds outlives the dialog's closing.
  const search = useKbSearch()
  // Stands below the hooks, which must run in the same order at each render.
  if (!workspaceId) return null
  return (
    <>
      <FreeFormInputContextBadge
        icon={<BookOpen />}
        label={String(count)}
        ariaLabel={t('kbCitations.title')}
        tooltip={t('kbCitations.title')}
        hasSelection={count > 0}
        onClick={() => setOpen(true)}
      />
      <Dialog open={isOpen} onOpenChange={setOpen}>
        {isOpen && <KbCitationDialog workspaceId={workspaceId} search={search} />}
      </Dialog>
    </>
  )
}
