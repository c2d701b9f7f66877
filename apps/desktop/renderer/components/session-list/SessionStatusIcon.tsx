/*
 * Draws a session's status as a small button that opens a popover with SessionStatusMenu. Statuses
 * and callbacks come from the session list's context, and the one state kept here is whether the
 * popover is open. A choice closes the popover and then calls the context. findStatus, used by the
 * session menu as well, turns a status id into something that can be drawn.
 */
import { getDefaultStatusConfig } from '@lumet/shared/statuses/default-statuses'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { Popover, PopoverAnchor, PopoverContent } from '@lumet/ui/controls/Popover'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { SessionMeta } from '@/atoms/session-meta'
import { StatusIcon } from '@/components/icons/StatusIcon'
import { getSessionStatus } from '@/navigation/session-filter'
import { getSessionStatusDisplayLabel } from '@/lib/sessions/status-label'
import { useSessionListContext } from './session-list-context'
import { SessionStatusMenu } from './SessionStatusMenu'

/** Shows a session's status, and changes it. */
export function SessionStatusIcon({ session }: { session: SessionMeta }) {
  const { t } = useTranslation()
  const { statuses, workspaceId, onSessionStatusChange, onArchive, onUnarchive } = useSessionListContext()
  // The popover is placed by this ref and not by a trigger around the button, so it can be mounted
  // just while it is open.
  const ref = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  const statusId = getSessionStatus(session)
  const status = findStatus(statuses, statusId)
  // Returns a handler that closes first and then runs the action. The archive callbacks use it as
  // it is, while onSelect builds one around the chosen id and calls it at once.
  const closeAnd = (run: () => void) => () => {
    setOpen(false)
    run()
  }
  // React events bubble along the component tree, so those of the popover would reach the row as
  // well. For this reason the popover stops them just as the button does.
  return (
    <>
      <button
        ref={ref}
        type="button"
        tabIndex={-1}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        aria-label={t('session.statusOf', { status: getSessionStatusDisplayLabel(status) })}
        className="relative rounded-full after:absolute after:-inset-1.5"
        // In a narrow window the session would take the list's place.
        onMouseDown={(event) => event.stopPropagation()}
        onClick={() => setOpen(true)}
        onContextMenu={stop}
      >
        <StatusIcon status={status} workspaceId={workspaceId} className="size-3" />
      </button>
      {isOpen && (
        <Popover open onOpenChange={setOpen} modal>
          <PopoverAnchor virtualRef={ref} />
          <PopoverContent
            aria-label={t('session.statusOf', { status: getSessionStatusDisplayLabel(status) })}
            align="start"
            sideOffset={4}
            className="p-0"
            onContextMenu={stop}
            onMouseDown={(event) => event.stopPropagation()}
          >
            <SessionStatusMenu
              statuses={statuses}
              activeStatusId={statusId}
              workspaceId={workspaceId}
              onSelect={(id) => closeAnd(() => onSessionStatusChange(session.id, id))()}
              isArchived={session.isArchived}
              onArchive={closeAnd(() => onArchive(session.id))}
              onUnarchive={closeAnd(() => onUnarchive(session.id))}
            />
          </PopoverContent>
        </Popover>
      )}
    </>
  )
}

/** Neither the system's menu nor that of the row. */
function stop(event: React.MouseEvent): void {
  // This holds back the system's menu, and the next call keeps the event from the row.
  event.preventDefault()
  event.stopPropagation()
}

/**
 * Worked out once, when the module loads. The last fallback of findStatus needs at least one entry
 * here.
 */
const OWN_STATUSES = getDefaultStatusConfig().statuses

/** Also for a status that the workspace does not know, or not yet. */
export function findStatus(statuses: StatusConfig[], id: string): StatusConfig {
  const isThis = (status: StatusConfig) => status.id === id
  // The workspace's own list goes first, so its version of a default status wins. An id that
  // neither list knows, say "triage", gets a copy of the first default with "triage" as id and
  // label. The copy leaves the shared default unchanged.
  return statuses.find(isThis) ?? OWN_STATUSES.find(isThis) ?? { ...OWN_STATUSES[0]!, id, label: id }
}
