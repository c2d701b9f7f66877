import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { useAtomValue, useSetAtom } from 'jotai'
import { useEffect, useState, type FormEvent } from 'react'
import { ensureSessionMessagesLoadedAtom } from '@/atoms/session-messages'
import { sessionIdsAtom, sessionMetaMapAtom } from '@/atoms/sessions'
import { useAppShellContext, usePendingPermission, useSession } from '@/contexts/app-shell-context'
import { navigate, routes } from '@/navigation/navigate'
import { useNavigation } from '@/navigation/navigation-context'
import type { SessionsNavigationState } from '@/navigation/navigation-types'
import { PanelHeader } from './PanelHeader'

export function PlainSessionList() {
  const ids = useAtomValue(sessionIdsAtom)
  const metas = useAtomValue(sessionMetaMapAtom)
  const { navigationState, navigateToSession } = useNavigation()
  const selected = navigationState.navigator === 'sessions' ? navigationState.details?.sessionId : undefined
  return (
    <div className="flex flex-1 flex-col gap-0.5 overflow-y-auto px-2 pb-2">
      {ids.map((id) => (
        <Button
          key={id}
          className="justify-start font-normal"
          variant={id === selected ? 'secondary' : 'ghost'}
          onClick={() => navigateToSession(id)}
        >
          <span className="truncate">{metas.get(id)?.name || metas.get(id)?.preview || id}</span>
        </Button>
      ))}
    </div>
  )
}

export function PlainChatView({ state: { details } }: { state: SessionsNavigationState }) {
  return details ? <PlainChat key={details.sessionId} sessionId={details.sessionId} /> : <PlainDraft />
}

function PlainDraft() {
  const context = useAppShellContext()
  const { activeWorkspaceId, onCreateSession, onSendMessage, leadingAction, rightSidebarButton } = context
  const start = async (text: string) => {
    if (!activeWorkspaceId) return
    const { id } = await onCreateSession(activeWorkspaceId)
    navigate(routes.view.allSessions(id))
    onSendMessage(id, text)
  }
  return (
    <>
      <PanelHeader leadingAction={leadingAction} rightSidebarButton={rightSidebarButton} />
      <div className="flex-1" />
      <PlainInput onSend={(text) => void start(text)} />
    </>
  )
}

function PlainChat({ sessionId }: { sessionId: string }) {
  const { onSendMessage, onRespondToPermission, leadingAction, rightSidebarButton } = useAppShellContext()
  const session = useSession(sessionId)
  const request = usePendingPermission(sessionId)
  const load = useSetAtom(ensureSessionMessagesLoadedAtom)
  useEffect(() => void load(sessionId).catch(console.error), [load, sessionId])
  return (
    <>
      <PanelHeader
        title={session?.name}
        leadingAction={leadingAction}
        rightSidebarButton={rightSidebarButton}
      />
      <ol
        className="flex flex-1 flex-col-reverse gap-2 overflow-auto px-4 text-sm whitespace-pre-wrap"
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
      <PlainInput onSend={(text) => onSendMessage(sessionId, text)} />
    </>
  )
}

function PlainInput({ onSend }: { onSend: (text: string) => void }) {
  const [text, setText] = useState('')
  const send = (event: FormEvent) => {
    event.preventDefault()
    if (text.trim()) onSend(text)
    setText('')
  }
  return (
    <form className="p-3" onSubmit={send}>
      <Input aria-label="Message" value={text} onChange={(event) => setText(event.target.value)} />
    </form>
  )
}
