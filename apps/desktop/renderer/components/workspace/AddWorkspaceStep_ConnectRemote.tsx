/*
 * Connects a local workspace to one on a remote server, or renews the connection of an existing
 * one. The address and token go through useServerTest first; only a test that ended in 'ok'
 * supplies the workspace list and unlocks submit. Submit then either calls add, which may create
 * the workspace on the server before the local one, or checks that the known remote workspace is
 * still listed and calls onReconnect. Changing the address or token discards what was chosen or
 * created for the previous values.
 */
import { errorText } from '@lumet/core/error-text'
import type { RemoteServerConfig, Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { SERVER_INFO } from '@lumet/shared/protocol/contracts/server-info'
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { Label } from '@lumet/ui/controls/Label'
import { useId, useRef, useState, type FormEvent, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { SecretInput } from '@/components/warehouse/SecretInput'
import { AddWorkspaceActions } from './AddWorkspaceActions'
import { AddWorkspaceStepHeader } from './AddWorkspaceStepHeader'
import { resolveUniqueSlug } from './unique-slug'
import { CREATE_NEW, ServerWorkspaceField } from './ServerWorkspaceField'
import { ServerTestStatus } from './ServerTestStatus'
import { useServerTest } from './use-server-test'
import type { WorkspaceFormProps } from './WorkspaceCreationScreen'

export type RemoteWorkspace = Workspace & { remoteServer: RemoteServerConfig }

interface ConnectRemoteStepProps extends WorkspaceFormProps {
  /** Without one, a workspace of the server is added, which may be new there. */
  reconnecting?: RemoteWorkspace
  /**
   * Awaited by submit, so a rejection ends up as an error message in the form.
   */
  onReconnect: (workspace: RemoteWorkspace, server: RemoteServerConfig) => Promise<void>
}

/** Takes the address and the token of a server on another machine, and tries them before they are used. */
export function AddWorkspaceStep_ConnectRemote(props: ConnectRemoteStepProps) {
  const { isBusy, onBack, onCreate, onReconnect, reconnecting } = props
  const { t } = useTranslation()
  const id = useId()
  // When reconnecting, the fields start with the stored address and token; otherwise both are
  // empty, which keeps the test button disabled.
  const { server, test, change, run, fail } = useServerTest(
    reconnecting?.remoteServer ?? { url: '', token: '' },
  )
  // Undefined until something is picked, a workspace id after that, or CREATE_NEW for one that is
  // yet to be made.
  const [chosenId, setChosenId] = useState<string>()
  const [newName, setNewName] = useState('')
  /** On the server, where a second try must find it and not make another. */
  const made = useRef<{ id: string; name: string }>(undefined)
  const workspaces = test.state === 'ok' ? test.workspaces : []
  // Looked up again in the current list, so an id that a later test no longer returns gives
  // undefined and blocks submit.
  const chosen = workspaces.find((workspace) => workspace.id === chosenId)
  // A server with no workspaces leaves nothing to pick, so creating is implied without a choice.
  // This is also true before a test has succeeded, which is why users of isNew check test.state as
  // well.
  const isNew = chosenId === CREATE_NEW || workspaces.length === 0
  // With three workspaces listed and none picked, isNew is false and chosen is undefined, so
  // submit stays off. With none listed, a name of only spaces keeps it off too.
  const canSubmit =
    test.state === 'ok' && (!!reconnecting || (isNew ? newName.trim() !== '' : chosen !== undefined))

  // Other values may lead to another server, so everything tied to the old one is dropped.
  // Otherwise an id made on the first server could be sent to the second.
  const edit = (fields: Partial<typeof server>) => {
    change(fields)
    made.current = undefined
    setChosenId(undefined)
    setNewName('')
  }
  const tryServer = async () => {
    const found = await run()
    // A single workspace is selected at once. With none, isNew already holds, and with several the
    // user has to choose.
    if (found?.length === 1) setChosenId(found[0]!.id)
  }

  async function add(): Promise<void> {
    const { url, token } = server
    // On the server first: without a workspace there, one here would lead nowhere.
    const name = newName.trim()
    // If the name is "Sales" and a later step fails, trying again with "Sales" reuses the stored
    // id, while "Sales 2" creates another workspace. The ref is set only after the server call
    // succeeds.
    if (isNew && made.current?.name !== name) made.current = await createOnServer(server, name)
    // The assertions rely on canSubmit: a new workspace has a non-empty name, so the line above
    // has filled the ref, and in the other case chosen was found.
    const remote = isNew ? made.current! : chosen!
    // The local folder gets its own slug, checked on this machine, because the name only had to
    // suit the server.
    const { path } = await resolveUniqueSlug(remote.name, (slug) =>
      window.desktopApi.checkWorkspaceSlug(slug),
    )
    onCreate(path, remote.name, { url, token, remoteWorkspaceId: remote.id })
  }
  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault()
    // Submitting by keyboard also arrives here, so the conditions are checked again and not left
    // to the button.
    if (!canSubmit || isBusy) return
    const { url, token } = server
    const otherwise = reconnecting
      ? 'Failed to reconnect workspace'
      : 'Failed to create workspace on remote server'
    try {
      // The await matters: without it a rejection from add would leave this function without
      // passing through the catch below.
      if (!reconnecting) return await add()
      const { remoteWorkspaceId } = reconnecting.remoteServer
      // A working connection is not enough, as the address may now lead to a server that lacks
      // this workspace. The stored id is kept, never swapped for another.
      if (!workspaces.some(({ id }) => id === remoteWorkspaceId)) {
        return fail(t('workspace.notOnServer', { name: reconnecting.name }))
      }
      await onReconnect(reconnecting, { url, token, remoteWorkspaceId })
    } catch (error) {
      // The fixed text is used only when the error yields an empty message.
      fail(errorText(error) || otherwise)
    }
  }

  // Before a successful test the list is empty and isNew is true, so test.state is checked too;
  // the button would otherwise promise to create something too early.
  const [label, busyLabel] = reconnecting
    ? ['workspace.reconnectAction', 'workspace.reconnecting']
    : isNew && test.state === 'ok'
      ? ['workspace.createAndConnect', 'workspace.creatingRemote']
      : ['common.connect', 'common.connecting']
  return (
    <form onSubmit={(event) => void submit(event)}>
      <AddWorkspaceStepHeader
        title={
          reconnecting ? t('workspace.reconnect', { name: reconnecting.name }) : t('workspace.connectRemote')
        }
        description={t(reconnecting ? 'workspace.reconnectDesc' : 'workspace.connectRemoteDesc')}
      />
      <fieldset disabled={isBusy} className="flex min-w-0 flex-col gap-5">
        <Field id={`${id}-url`} label={t('workspace.serverUrl')}>
          <Input
            id={`${id}-url`}
            autoFocus={!reconnecting}
            value={server.url}
            placeholder="ws://192.168.1.20:9100"
            className="font-mono"
            onChange={(event) => edit({ url: event.target.value })}
          />
        </Field>
        <Field id={`${id}-token`} label={t('workspace.serverToken')}>
          <SecretInput
            id={`${id}-token`}
            value={server.token}
            placeholder={t('workspace.serverAuthToken')}
            // A server has a new one more often than a new address.
            isToReplace={!!reconnecting}
            onChange={(token) => edit({ token })}
          />
        </Field>
        <div className="flex min-w-0 items-center gap-3">
          <Button
            type="button"
            variant="outline"
            size="sm"
            disabled={!server.url || !server.token || test.state === 'testing'}
            onClick={() => void tryServer()}
          >
            {t(test.state === 'testing' ? 'workspace.testing' : 'workspace.testConnection')}
          </Button>
          <ServerTestStatus test={test} />
        </div>
        {test.state === 'ok' && !test.version && (
          <p className="rounded-md bg-warning/12 p-3 text-sm text-warning-text">
            {t('workspace.olderServerWarning')}
          </p>
        )}
        {test.state === 'ok' && !reconnecting && (
          <ServerWorkspaceField
            workspaces={workspaces}
            chosenId={isNew ? CREATE_NEW : chosenId}
            onChoose={(chosenId) => {
              // The typed name is cleared but the ref is kept, so typing the same name again still
              // finds the workspace already made.
              setChosenId(chosenId)
              setNewName('')
            }}
            newName={newName}
            onNewNameChange={setNewName}
          />
        )}
        <AddWorkspaceActions
          label={t(label)}
          busyLabel={t(busyLabel)}
          isBusy={isBusy}
          canSubmit={canSubmit}
          onBack={onBack}
        />
      </fieldset>
    </form>
  )
}

/**
 * Only the id is taken from the reply; the name is the one that was sent, which add compares on
 * the next try.
 */
async function createOnServer({ url, token }: { url: string; token: string }, name: string) {
  const { channel } = SERVER_INFO.createServerWorkspace
  const { id } = (await window.desktopApi.invokeOnServer(url, token, channel, name)) as { id: string }
  return { id, name }
}

function Field({ id, label, children }: { id: string; label: string; children: ReactNode }) {
  return (
    <div className="flex flex-col gap-1.5">
      <Label htmlFor={id}>{label}</Label>
      {children}
    </div>
  )
}
