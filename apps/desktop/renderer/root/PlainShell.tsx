/*
 * Draws the sessions as a column of buttons and, once one is selected, its chat beside them. The
 * selection lives in an atom, so it can also change from outside these components. The chat loads
 * its messages when it appears, then follows the session and its pending permission through hooks.
 * What the user types or allows goes out through callbacks of the app shell context.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { useAtom, useAtomValue, useSetAtom } from 'jotai'
import { useEffect, useState, type FormEvent } from 'react'
import { ensureSessionMessagesLoadedAtom } from '@/atoms/session-messages'
import { sessionIdsAtom, sessionMetaMapAtom } from '@/atoms/sessions'
import { useAppShellContext, usePendingPermission, useSession } from '@/contexts/app-shell-context'
import { selectedSessionIdAtom } from './window-view'

/** The plainest window on the state behind the pages: a list of sessions and one chat. */
export function PlainShell() {
  const { activeWorkspaceId, onCreateSession } = useAppShellContext()
  const ids = useAtomValue(sessionIdsAtom)
  const metas = useAtomValue(sessionMetaMapAtom)
  const [selected, setSelected] = useAtom(selectedSessionIdAtom)
  const create = async () => {
    // Selects the new session once it has been created, since its id is not known before. Without
    // an active workspace a click does nothing.
    if (activeWorkspaceId) setSelected((await onCreateSession(activeWorkspaceId)).id)
  }
  return (
    <div className="flex h-full gap-4 p-4 text-sm">
      <nav className="flex w-56 shrink-0 flex-col gap-1">
        <Button onClick={() => void create()}>New session</Button>
        {ids.map((id) => (
          <Button
            key={id}
            className="justify-start"
            variant={id === selected ? 'secondary' : 'ghost'}
            onClick={() => setSelected(id)}
          >
            <span className="truncate">{metas.get(id)?.name || metas.get(id)?.preview || id}</span>
          </Button>
        ))}
      </nav>
      {selected && <PlainChat key={selected} sessionId={selected} />}
    </div>
  )
}

function PlainChat({ sessionId }: { sessionId: string }) {
  const { onSendMessage, onRespondToPermission } = useAppShellContext()
  const session = useSession(sessionId)
  const request = usePendingPermission(sessionId)
  const load = useSetAtom(ensureSessionMessagesLoadedAtom)
  // The draft lasts as long as this component: the parent keys it by session, so another selection
  // starts with an empty field.
  const [text, setText] = useState('')
  // An effect may return nothing but a cleanup function, so the promise is dropped by void and its
  // failure ends in the console.
  useEffect(() => void load(sessionId).catch(console.error), [load, sessionId])
  const send = (event: FormEvent) => {
    event.preventDefault()
    // Trimming is just the test for emptiness: " hi " goes out with its spaces, while "  " is not
    // sent but cleared.
    if (text.trim()) onSendMessage(sessionId, text)
    setText('')
  }
  return (
    <form className="flex min-w-0 flex-1 flex-col gap-2" onSubmit={send}>
      <ol
        className="flex flex-1 flex-col-reverse gap-2 overflow-auto whitespace-pre-wrap"
        aria-busy={session?.isProcessing}
      >
        {session?.messages.toReversed().map(({ id, role, toolName, toolStatus, content }) => (
          <li key={id}>{`${role}: ${toolName ? `${toolName} ${toolStatus}` : content}`}</li>
        ))}
      </ol>
      {request && (
        <Button
          type="button"
          onClick={() => void onRespondToPermission?.(sessionId, request.requestId, true, false)}
        >
          Allow {request.toolName}
        </Button>
      )}
      <Input aria-label="Message" value={text} onChange={(event) => setText(event.target.value)} />
    </form>
  )
}
