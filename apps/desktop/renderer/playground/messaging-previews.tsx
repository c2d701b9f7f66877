/*
 * Shows the app's messaging settings, menu and dialogs in the gallery, on top of the mock
 * messaging API. The settings and submenu previews pass their props to the mock's handle in
 * effects, and the mock tells its listeners. The pairing dialog takes everything by props, while
 * the WhatsApp dialog is led to its phase by an event fired at the right moment. The mock's state
 * is shared by the whole page, so what one preview sets is still there for the next.
 */
import type {
  MessagingBinding,
  MessagingPlatform,
  WhatsAppUiEvent,
} from '@lumet/shared/protocol/messaging-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { Button } from '@lumet/ui/controls/Button'
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
} from '@lumet/ui/controls/StyledDropdown'
import { useStore } from 'jotai'
import { useEffect, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { MessagingDialogHost } from '@/components/messaging/MessagingDialogHost'
import { MessagingSessionMenuItem } from '@/components/messaging/MessagingSessionMenuItem'
import { PairingCodeDialog } from '@/components/messaging/PairingCodeDialog'
import { WhatsAppConnectDialog } from '@/components/messaging/WhatsAppConnectDialog'
import { followMessagingBindings } from '@/operations/messaging'
import { MessagingSettingsPage } from '@/pages/settings/MessagingSettingsPage'
import { playgroundMessagingHandle as mock, PLAYGROUND_WORKSPACE_ID } from './mock-messaging'
import { PlaygroundAppShellProvider } from './PlaygroundAppShellProvider'

const DAY = 24 * 60 * 60 * 1000
const PERSON = 'Ann'
const SAMPLE_QR = 'playground://whatsapp/qr/2@sample,key,identity,secret'

const session = (id: string, name: string): Session => ({
  id,
  name,
  workspaceId: PLAYGROUND_WORKSPACE_ID,
  workspaceName: 'Playground',
  workspaceRootPath: '/mock',
  messages: [],
  isProcessing: false,
})
/**
 * The bindings below name these ids, so a changed id has to be changed there too.
 */
const SESSIONS = [
  session('session-aaa', `${PERSON} DM — Telegram chat`),
  session('session-bbb', 'Standup Bot — WhatsApp workflow'),
  session('session-ccc', 'Team Inbox — Telegram group'),
]

/**
 * The age is in milliseconds and counts back from the call: DAY puts the creation 24 hours ago.
 */
const binding = (
  id: string,
  sessionId: string,
  platform: MessagingPlatform,
  channelId: string,
  channelName: string,
  age: number,
): MessagingBinding => ({
  id,
  workspaceId: PLAYGROUND_WORKSPACE_ID,
  sessionId,
  platform,
  channelId,
  channelName,
  enabled: true,
  createdAt: Date.now() - age,
})
/**
 * A function, so that the ages count from the moment a preview sets the bindings and not from the
 * loading of the module.
 */
const buildBindings = () => [
  binding('binding-1', 'session-aaa', 'telegram', '123456', `${PERSON} (DM)`, 0),
  binding('binding-2', 'session-bbb', 'whatsapp', '15550100@s.whatsapp.net', 'Standup Bot', DAY),
  binding('binding-3', 'session-ccc', 'telegram', '-10098765', 'Team Inbox', 2 * DAY),
]
/**
 * How many bindings each choice takes from the front of the list: one leaves only binding-1, and
 * many has to grow with the list to go on showing all of it.
 */
const SHOWN_BINDINGS = { none: 0, one: 1, many: 3 }

interface Connections {
  telegramConnected: boolean
  whatsappConnected: boolean
}

/**
 * Each platform has an effect of its own, so a change to one sends no status for the other. The
 * setters return nothing, so there is no cleanup, and the mock keeps the last state after the
 * preview is gone.
 */
function useConnections({ telegramConnected, whatsappConnected }: Connections): void {
  useEffect(
    () => mock.setTelegramConnected(telegramConnected, telegramConnected ? 'Playground Bot' : undefined),
    [telegramConnected],
  )
  useEffect(
    () => mock.setWhatsAppConnected(whatsappConnected, whatsappConnected ? PERSON : undefined),
    [whatsappConnected],
  )
}

export interface MessagingSettingsPagePreviewProps extends Connections {
  bindings: keyof typeof SHOWN_BINDINGS
}

export function MessagingSettingsPagePreview({
  bindings,
  ...connections
}: MessagingSettingsPagePreviewProps) {
  // The rest object is new in each render, but the effects depend on its two booleans, so they run
  // only when one of those changes.
  useConnections(connections)
  useEffect(() => mock.setBindings(buildBindings().slice(0, SHOWN_BINDINGS[bindings])), [bindings])
  return (
    <PlaygroundAppShellProvider sessions={SESSIONS}>
      <FollowBindings />
      <MessagingSettingsPage />
    </PlaygroundAppShellProvider>
  )
}

/** As the window does. */
function FollowBindings() {
  const store = useStore()
  useEffect(() => {
    // There are no drafts here, so each id stands for itself.
    const drafts = { getCurrentId: (id: string) => id }
    // The returned value serves as the effect's cleanup, which ends the following when the store
    // changes or the preview goes.
    return followMessagingBindings({ api: window.desktopApi, drafts, store })
  }, [store])
  return null
}

/**
 * The dialog host stands beside the menu and not in its content, so closing the menu doesn't
 * unmount it.
 */
export function MessagingSubmenuPreview(connections: Connections) {
  const { t } = useTranslation()
  useConnections(connections)
  return (
    <PlaygroundAppShellProvider>
      <div className="flex flex-col items-start gap-3 p-4">
        <p className="text-sm text-muted-foreground">
          Click the button to open the session menu. Hover “Connect Messaging” for the submenu.
        </p>
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <Button variant="outline">Session options</Button>
          </DropdownMenuTrigger>
          <StyledDropdownMenuContent align="start">
            <MessagingSessionMenuItem
              sessionId="playground-session-xyz"
              onTelegramNotConfigured={() => toast.info(t('toast.telegramNotConfiguredOpenSettings'))}
            />
          </StyledDropdownMenuContent>
        </DropdownMenu>
      </div>
      <MessagingDialogHost />
    </PlaygroundAppShellProvider>
  )
}

/** Shows a dialog, and a way back to it once it was dismissed. */
function Reopenable({
  children,
}: {
  /**
   * A function, so that the content shares the open state held here: the dialog can clear it, and
   * the button sets it again.
   */
  children: (isOpen: boolean, setOpen: (isOpen: boolean) => void) => ReactNode
}) {
  // Starts open, so a caller that changes the key gets the dialog back even after it was
  // dismissed.
  const [isOpen, setOpen] = useState(true)
  return (
    <PlaygroundAppShellProvider>
      {children(isOpen, setOpen)}
      <p className="flex items-center gap-2 text-sm">
        {!isOpen && 'Dialog dismissed.'}
        <Button variant="outline" size="sm" disabled={isOpen} onClick={() => setOpen(true)}>
          Reopen
        </Button>
      </p>
    </PlaygroundAppShellProvider>
  )
}

export interface PairingCodeDialogPreviewProps {
  platform: MessagingPlatform
  code: string
  expiresInSeconds: number
  botUsername: string
  error: string
}

/**
 * Empty text and a negative lifetime stand for a value that isn't there. An expiresInSeconds of -1
 * gives no expiry, 0 gives one that is due at once, and 300 gives one 300000 ms after the preview
 * was mounted.
 */
export function PairingCodeDialogPreview(props: PairingCodeDialogPreviewProps) {
  const { platform, code, expiresInSeconds, botUsername, error } = props
  // The function is passed uncalled, so the time is taken once at mounting and later renders don't
  // push the expiry forward.
  const [openedAt] = useState(Date.now)
  // Any changed prop changes the key, which mounts the dialog anew.
  return (
    <Reopenable key={Object.values(props).join('|')}>
      {(isOpen, setOpen) => (
        <PairingCodeDialog
          open={isOpen}
          onOpenChange={setOpen}
          platform={platform}
          code={code || undefined}
          expiresAt={expiresInSeconds < 0 ? undefined : openedAt + expiresInSeconds * 1000}
          botUsername={botUsername || undefined}
          error={error || undefined}
        />
      )}
    </Reopenable>
  )
}

export interface WhatsAppConnectDialogPreviewProps {
  phase: 'idle' | 'starting' | 'show_qr' | 'connected' | 'error'
  errorMessage: string
}

export function WhatsAppConnectDialogPreview({ phase, errorMessage }: WhatsAppConnectDialogPreviewProps) {
  useEffect(() => {
    const event = eventOf(phase, errorMessage)
    // The phases idle and starting have no event, so the dialog is left to what its own connect
    // brings.
    if (!event) return
    let sending: number | undefined
    // The mock sends a code for each connect, and strict mode connects twice: the wanted state comes after the last.
    const undo = window.desktopApi.onWhatsAppEvent(({ event: seen }) => {
      if (seen.type !== 'qr') return
      clearTimeout(sending)
      sending = window.setTimeout(() => {
        // Stops listening before firing. For show_qr the event is itself a code, which would
        // otherwise start the timer again, and so on every 50 ms.
        undo()
        mock.fireWAEvent(event)
      }, 50)
    })
    // The listener may be gone already, but deleting it from the mock's set a second time changes
    // nothing. A timer still waiting must not fire into the next phase.
    return () => {
      undo()
      clearTimeout(sending)
    }
  }, [phase, errorMessage])
  // Another phase or message mounts the dialog anew, so that it can connect again and give the new
  // effect a code to wait for.
  return (
    <Reopenable key={`${phase} ${errorMessage}`}>
      {(isOpen, setOpen) => <WhatsAppConnectDialog open={isOpen} onOpenChange={setOpen} />}
    </Reopenable>
  )
}

function eventOf(
  phase: WhatsAppConnectDialogPreviewProps['phase'],
  errorMessage: string,
): WhatsAppUiEvent | undefined {
  if (phase === 'show_qr') return { type: 'qr', qr: SAMPLE_QR }
  if (phase === 'connected') return { type: 'connected', name: PERSON }
  // An empty message is replaced, so the error phase has a text to show.
  if (phase === 'error') return { type: 'error', message: errorMessage || 'Pairing failed: unknown error' }
  return undefined
}
