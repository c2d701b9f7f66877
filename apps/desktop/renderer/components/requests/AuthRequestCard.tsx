/*
 * Shows a sign-in request within a conversation, from the question to its outcome. The message's
 * `authStatus` decides first: while it is pending, a credential form or an OAuth card is shown,
 * and afterwards a short note of the result. The cards don't record the outcome themselves; they
 * send the answer or start the sign-in, and the note appears once the message arrives with another
 * status. Local state covers just the time in between, and failures on the way are told in a
 * toast.
 */
import { errorText } from '@lumet/core/error-text'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { CredentialPrompt } from '@lumet/shared/protocol/session-events'
import type { CredentialResponse } from '@lumet/shared/protocol/session-requests'
import { Button } from '@lumet/ui/controls/Button'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { CircleCheck, CircleX } from 'lucide-react'
import { memo, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { CredentialForm } from './CredentialForm'
import { nameSites } from './credential-input'

/**
 * The memoized card compares the message's id and status, the session and `isInteractive`, and
 * nothing else. A new prop, or a message field that may change while the status stays the same,
 * has to be added to that comparison to be redrawn.
 */
export interface AuthRequestCardProps {
  message: Message
  sessionId: string
  /** False when the agent never got the answer. */
  onRespondToCredential?: (
    sessionId: string,
    requestId: string,
    response: CredentialResponse,
  ) => Promise<boolean>
  /** The user has written nothing since. */
  isInteractive?: boolean
}

/** A source's wish to be signed in to, and how that ended. */
export function AuthRequestCard({ isInteractive = true, ...props }: AuthRequestCardProps) {
  const { authStatus, authRequestType = 'credential' } = props.message
  // A message without a status counts as ended too. `isInteractive` matters just here, where it
  // makes the note compact; a pending request looks the same either way.
  if (authStatus !== 'pending') return <EndedRequest message={props.message} isCompact={!isInteractive} />
  return authRequestType === 'credential' ? <CredentialCard {...props} /> : <OAuthCard {...props} />
}

/** Long conversations hold many of them. */
export const MemoizedAuthRequestCard = memo(
  AuthRequestCard,
  (before, after) =>
    before.message.id === after.message.id &&
    before.message.authStatus === after.message.authStatus &&
    before.sessionId === after.sessionId &&
    before.isInteractive === after.isInteractive,
)

const CARD = 'w-full max-w-[480px] overflow-hidden rounded-xl text-sm'

function CredentialCard({ message, sessionId, onRespondToCredential }: AuthRequestCardProps) {
  const { t } = useTranslation()
  // Stays true after a successful answer, so the form can't be sent again before the message's new
  // status replaces it.
  const [isSending, setIsSending] = useState(false)
  const { authRequestId, authSourceName: source, authDescription } = message
  const answer = async (response: CredentialResponse) => {
    if (!authRequestId || !onRespondToCredential) return
    setIsSending(true)
    // Three outcomes: true when the answer was taken, false when it never reached the agent,
    // undefined when the call itself failed. The last two unlock the form again, each with its own
    // text.
    const isTaken = await onRespondToCredential(sessionId, authRequestId, response).catch(() => undefined)
    // Otherwise the request shows by itself how it ended.
    if (isTaken) return
    setIsSending(false)
    toast.error(t(isTaken === false ? 'permission.tooLate' : 'credentials.notTaken'))
  }
  return (
    <CredentialForm
      requestId={authRequestId ?? message.id}
      prompt={promptOf(message)}
      isSending={isSending}
      onAnswer={(response) => void answer(response)}
      className={cn(CARD, 'bg-background-elevated shadow-minimal')}
    >
      <Header title={t('authRequest.authentication', { source })} lines={[authDescription]} />
    </CredentialForm>
  )
}

/**
 * Gathers the message's flat fields into the shape that the credential form and `nameSites` work
 * with.
 */
const promptOf = (message: Message): CredentialPrompt => ({
  mode: message.authCredentialMode,
  headerName: message.authHeaderName,
  headerNames: message.authHeaderNames,
  labels: message.authLabels,
  hint: message.authHint,
  sourceUrl: message.authSourceUrl,
  sourceOrigins: message.authSourceOrigins,
  passwordRequired: message.authPasswordRequired,
})

/**
 * A type missing here still gets the OAuth card, with the general word "OAuth" in place of a name.
 */
const PROVIDERS: Partial<Record<NonNullable<Message['authRequestType']>, string>> = {
  'oauth-google': 'Google',
  'oauth-slack': 'Slack',
  'oauth-microsoft': 'Microsoft',
}

function OAuthCard({ message, sessionId, onRespondToCredential }: AuthRequestCardProps) {
  const { t } = useTranslation()
  // While true, the card is a spinner without buttons, so the sign-in can't be started twice or
  // cancelled from here.
  const [isWaiting, setIsWaiting] = useState(false)
  const { authRequestId, authSourceSlug, authSourceName: source, authDescription } = message
  const site = nameSites(promptOf(message))
  const provider = message.authRequestType && PROVIDERS[message.authRequestType]
  const signIn = async () => {
    // Leaves before the waiting starts, since the sign-in needs both values.
    if (!authRequestId || !authSourceSlug) {
      console.warn('[AuthRequestCard] handleOAuthClick bailed: missing', {
        authRequestId: authRequestId ?? 'MISSING',
        authSourceSlug: authSourceSlug ?? 'MISSING',
        sessionId,
      })
      return
    }
    setIsWaiting(true)
    try {
      const request = { sourceSlug: authSourceSlug, sessionId, authRequestId }
      // A failure may come back as a result or be thrown. Both show the same title with their own
      // details, and both go on to the end of the function. A success shows nothing here, as the
      // message's status tells it.
      const { success, error } = await window.desktopApi.performOAuth(request)
      if (!success) {
        console.warn('[AuthRequestCard] performOAuth returned failure:', error)
        toast.error(t('authRequest.failed', { source }), { description: error })
      }
    } catch (error) {
      console.error('[AuthRequestCard] performOAuth threw:', error)
      toast.error(t('authRequest.failed', { source }), { description: errorText(error) })
    }
    // Reached on success and failure alike, because the catch above doesn't throw again. Without
    // it, a failed sign-in would leave the spinner with no way to retry.
    setIsWaiting(false)
  }
  // Cancelling is an answer of the credential kind here as well. A rejected call counts as not
  // taken, so there is one text for both.
  const cancel = async () => {
    if (!authRequestId || !onRespondToCredential) return
    const answer = { type: 'credential', cancelled: true }
    const isTaken = await onRespondToCredential(sessionId, authRequestId, answer).catch(() => false)
    if (!isTaken) toast.error(t('permission.notSent'))
  }
  const card = cn(CARD, 'bg-background-elevated shadow-minimal')
  // Comes after the hooks, which have to run in the same order on each render.
  if (isWaiting) {
    return (
      <section className={cn(card, 'px-4 py-3.5')}>
        <Header
          icon={<Spinner className="size-4" />}
          title={t('authRequest.authenticating', { source })}
          lines={[t('authRequest.inBrowser')]}
        />
      </section>
    )
  }
  return (
    <section className={card}>
      <div className="px-4 py-3.5">
        <Header
          title={provider ? t('authRequest.signIn', { source, provider }) : `${source ?? ''} OAuth`}
          lines={[
            authDescription,
            // Names are the source's own: a token of the provider goes wherever its address leads.
            site && t('authRequest.accessFor', { site }),
          ]}
        />
      </div>
      <div className="flex flex-wrap items-center gap-2 border-t border-border/60 px-4 py-2.5">
        <Button type="button" size="sm" data-tutorial="oauth-sign-in-button" onClick={() => void signIn()}>
          {t('authRequest.signInWith', { provider: provider ?? 'OAuth' })}
        </Button>
        <Button type="button" size="sm" variant="ghost" onClick={() => void cancel()}>
          {t('common.cancel')}
        </Button>
      </div>
    </section>
  )
}

/**
 * The keys are the statuses a request can end in, and `EndedRequest` looks them up by name.
 */
const ENDS = {
  completed: {
    titleKey: 'authRequest.connected',
    look: 'bg-success/3 text-success-text shadow-tinted [--shadow-color:var(--success-rgb)]',
  },
  failed: {
    titleKey: 'authRequest.failed',
    look: 'bg-destructive/3 text-destructive-text shadow-tinted [--shadow-color:var(--destructive-rgb)]',
  },
  cancelled: { titleKey: 'authRequest.cancelled', look: 'bg-muted text-muted-foreground' },
}

function EndedRequest({ message, isCompact }: { message: Message; isCompact: boolean }) {
  const { t } = useTranslation()
  const { authStatus, authSourceName: source, authEmail, authWorkspace, authError } = message
  // Whatever is neither completed nor cancelled is shown as failed, a missing status included.
  const { titleKey, look } =
    ENDS[authStatus === 'completed' || authStatus === 'cancelled' ? authStatus : 'failed']
  // A cancelled request shares the cross with a failed one and differs by its muted colours.
  const Icon = authStatus === 'completed' ? CircleCheck : CircleX
  // A cancelled request has no entry and so gets no lines under its title. The compact note drops
  // the workspace but keeps the account.
  const lines = {
    completed: [
      authEmail && t('authRequest.signedInAs', { email: authEmail }),
      !isCompact && authWorkspace && t('authRequest.workspace', { workspace: authWorkspace }),
    ],
    failed: [authError],
  }
  return (
    <section className={cn(CARD, 'px-4 py-3', look, isCompact && 'w-fit max-w-full py-2 select-none')}>
      <Header
        icon={<Icon className="size-4" />}
        title={t(titleKey, { source })}
        lines={authStatus === 'completed' || authStatus === 'failed' ? lines[authStatus] : []}
      />
    </section>
  )
}

interface HeaderProps {
  icon?: ReactNode
  title: string
  /**
   * Takes false and undefined so that callers can write a condition in place of a line; such
   * entries are skipped when drawn.
   */
  lines: (string | false | undefined)[]
}

function Header({ icon, title, lines }: HeaderProps) {
  return (
    <div className="flex gap-2">
      {icon && <span className="mt-0.5 shrink-0">{icon}</span>}
      <div className="min-w-0 wrap-anywhere">
        <h2 className="font-medium">{title}</h2>
        {lines.map(
          (line, i) =>
            line && (
              <p key={i} className="mt-0.5 text-xs opacity-70">
                {line}
              </p>
            ),
        )}
      </div>
    </div>
  )
}
