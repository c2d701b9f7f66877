/*
 * A screen over the whole window that leads through adding a workspace, or through reconnecting
 * one. `step` picks the form, and the forms share one set of props: they gather the input, while
 * create and reconnect here make the calls. isBusy is true for the length of a call and blocks the
 * ways out. After a creation the parent gets the workspace and has to take the screen away; a
 * reconnection closes it from here.
 */
import type { RemoteServerConfig, Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { FullscreenOverlayBase } from '@lumet/ui/overlays/FullscreenOverlayBase'
import { X } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { AddWorkspaceStep_Choice } from './AddWorkspaceStep_Choice'
import { AddWorkspaceStep_ConnectRemote, type RemoteWorkspace } from './AddWorkspaceStep_ConnectRemote'
import { AddWorkspaceStep_CreateNew } from './AddWorkspaceStep_CreateNew'
import { AddWorkspaceStep_OpenFolder } from './AddWorkspaceStep_OpenFolder'

export interface WorkspaceCreationScreenProps {
  onCreated: (workspace: Workspace) => void
  onClose: () => void
  /** Shows only what is needed to reach this workspace's server again. */
  reconnecting?: RemoteWorkspace
}

export interface WorkspaceFormProps {
  isBusy: boolean
  /**
   * AddWorkspaceStep_OpenFolder passes only a folder and a name, so server is undefined there. The
   * arguments go on to createWorkspace in this same order.
   */
  onCreate: (folder: string, name: string, server?: RemoteServerConfig) => void
  onBack: () => void
}

/** Covers the window until a workspace is added. It can't be left while one is being made. */
export function WorkspaceCreationScreen(props: WorkspaceCreationScreenProps) {
  const { onCreated, onClose, reconnecting } = props
  const { t } = useTranslation()
  const { onReconnectWorkspace } = useAppShellContext()
  // React reads this initial value only on mounting. A change of `reconnecting` on a screen that
  // is already open would change the title but not the step.
  const [step, setStep] = useState<'choice' | 'create' | 'open' | 'remote'>(
    reconnecting ? 'remote' : 'choice',
  )
  const [isBusy, setIsBusy] = useState(false)
  // The close button, the overlay's own dismissal and the way back while reconnecting all lead
  // through here, so that none of them leaves during a call.
  const close = () => {
    if (!isBusy) onClose()
  }

  // A failure is shown as a toast and goes no further. The step doesn't change, so the form stays
  // mounted with what was typed, and the user can try again once isBusy is false.
  async function create(...workspace: Parameters<WorkspaceFormProps['onCreate']>): Promise<void> {
    setIsBusy(true)
    try {
      onCreated(await window.desktopApi.createWorkspace(...workspace))
    } catch (error) {
      toast.error(t('toast.failedToCreateWorkspace'), { description: (error as Error).message })
    } finally {
      setIsBusy(false)
    }
  }

  // Unlike create, this has no catch: after isBusy is reset, a failure goes on to the form that
  // called it through onReconnect. The toast and the closing are reached only on success.
  async function reconnect({ id }: RemoteWorkspace, server: RemoteServerConfig): Promise<void> {
    setIsBusy(true)
    try {
      await onReconnectWorkspace(id, server)
      toast.success(t('toast.workspaceReconnected'))
      onClose()
    } finally {
      setIsBusy(false)
    }
  }

  const title = reconnecting
    ? t('workspace.reconnect', { name: reconnecting.name })
    : t('workspace.addWorkspace')
  const form: WorkspaceFormProps = {
    isBusy,
    onCreate: (...workspace) => void create(...workspace),
    // While reconnecting, the screen began at the remote step and there is no choice to return to,
    // so going back means leaving.
    onBack: () => (reconnecting ? close() : setStep('choice')),
  }
  // The card is keyed by the step, so React mounts a new one at each change and the rise-in
  // animation plays again. What was typed in a form is lost with it.
  return (
    <FullscreenOverlayBase isOpen onClose={close} title={title} layer="splash">
      <header className="titlebar-drag-region flex h-12.5 shrink-0 items-center justify-end px-3">
        <button
          type="button"
          aria-label={t('common.close')}
          disabled={isBusy}
          onClick={close}
          className="titlebar-no-drag grid size-8 place-items-center rounded-md text-muted-foreground transition-colors hover:bg-foreground/7 hover:text-foreground disabled:opacity-40"
        >
          <X className="size-4" />
        </button>
      </header>
      <div className="grid min-h-0 flex-1 place-items-center overflow-y-auto px-6 pb-12.5">
        <div
          className="w-full max-w-md animate-rise-in rounded-xl bg-background p-6 shadow-strong"
          key={step}
        >
          {step === 'choice' && (
            <AddWorkspaceStep_Choice
              onCreateNew={() => setStep('create')}
              onOpenFolder={() => setStep('open')}
            />
          )}
          {step === 'create' && <AddWorkspaceStep_CreateNew {...form} />}
          {step === 'open' && <AddWorkspaceStep_OpenFolder {...form} />}
          {step === 'remote' && (
            <AddWorkspaceStep_ConnectRemote {...form} reconnecting={reconnecting} onReconnect={reconnect} />
          )}
        </div>
      </div>
    </FullscreenOverlayBase>
  )
}
