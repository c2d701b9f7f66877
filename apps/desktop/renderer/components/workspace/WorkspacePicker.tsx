/*
 * Lists a server's workspaces and lets the user open one or create a new one. A spinner is shown
 * until the first read has ended, and later reads replace the list whenever the server reports a
 * change. A click on a row and a creation both end in onSelect, after which the parent takes the
 * picker away. Failures from all of these share one error text above the list.
 */
import type { WorkspaceInfo } from '@lumet/shared/protocol/app-requests'
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { Plus } from 'lucide-react'
import { useEffect, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { FirstScreen } from '@/components/onboarding/FirstScreen'
import { StepFormLayout } from '@/components/onboarding/StepFormLayout'
import { ErrorBox } from '@/components/provider-connect/ErrorBox'
import { getWorkspaceDisplayName } from './workspace-name'

interface WorkspacePickerProps {
  /** Whoever shows the picker replaces it once this is done. */
  onSelect: (workspaceId: string) => Promise<void>
}

/** For a window of another machine's server, which opens without a workspace. */
export function WorkspacePicker({ onSelect }: WorkspacePickerProps) {
  const { t } = useTranslation()
  // Undefined means that no read has ended yet, and an empty array that there is nothing to show.
  // Only the first brings up the spinner.
  const [workspaces, setWorkspaces] = useState<WorkspaceInfo[]>()
  const [error, setError] = useState<string>()
  const [isCreating, setIsCreating] = useState(false)
  const [name, setName] = useState('')
  // The error's own message is preferred; the given text serves for an error that has none.
  const say = (error: unknown, otherwise: string) => setError((error as Error).message || otherwise)

  // Subscribes once for as long as the picker is mounted. What onWorkspacesChanged returns is
  // given to React as the cleanup, so it has to be the function that ends the subscription.
  useEffect(() => {
    const { desktopApi } = window
    const read = () =>
      desktopApi.getServerWorkspaces().then(setWorkspaces, (error) => {
        say(error, 'Failed to load workspaces')
        // If the first read fails, the list becomes empty, which ends the spinner and still lets
        // the user create a workspace. If a later one fails, the list that is already known stays.
        setWorkspaces((known) => known ?? [])
      })
    void read()
    // A colleague may make the common one while this person still looks for it.
    return desktopApi.onWorkspacesChanged(() => void read())
  }, [])

  // The rejection is caught here and shown, so the picker stays usable and another row can be
  // tried.
  const select = (id: string) => onSelect(id).catch((error) => say(error, 'Failed to open the workspace'))

  // Creates the workspace and opens it straight away. The try covers both steps, so the error
  // shown may come from either, and a failed opening doesn't undo the creation.
  async function create(): Promise<void> {
    setIsCreating(true)
    setError(undefined)
    try {
      await onSelect((await window.desktopApi.createServerWorkspace(name.trim())).id)
    } catch (error) {
      say(error, 'Failed to create workspace')
      // Reset only on failure. After a success the parent replaces the picker, and until then the
      // button stays disabled, so no second workspace can be made.
      setIsCreating(false)
    }
  }

  if (!workspaces) {
    return (
      <FirstScreen>
        <p role="status" className="flex items-center gap-2 text-sm text-muted-foreground">
          <Spinner /> {t('workspace.loadingWorkspaces')}
        </p>
      </FirstScreen>
    )
  }
  return (
    <FirstScreen>
      <StepFormLayout title={t('workspace.selectWorkspace')} description={t('workspace.selectWorkspaceDesc')}>
        {error && <ErrorBox text={error} />}
        <div className="my-5 flex flex-col gap-2">
          {workspaces.map((workspace) => {
            // Spreading the name splits it by code points, so the badge gets a whole emoji and not
            // half of one. An empty name leaves the badge empty.
            const shownName = getWorkspaceDisplayName(t, workspace)
            return (
              <WorkspaceRow
                key={workspace.id}
                badge={[...shownName][0]?.toUpperCase()}
                name={shownName}
                slug={workspace.slug}
                onClick={() => void select(workspace.id)}
              />
            )
          })}
        </div>
        <form
          className="flex gap-2 border-t border-border pt-5"
          onSubmit={(event) => {
            event.preventDefault()
            // The name has to be more than spaces, and isCreating keeps a second request from
            // starting while the first one runs.
            if (name.trim() && !isCreating) void create()
          }}
        >
          <Input
            value={name}
            aria-label={t('workspace.newWorkspaceName')}
            placeholder={t('workspace.newWorkspaceName')}
            onChange={(event) => setName(event.target.value)}
          />
          <Button type="submit" disabled={!name.trim() || isCreating}>
            {isCreating ? <Spinner /> : <Plus />}
            {t(isCreating ? 'workspace.creating' : 'workspace.createWorkspace')}
          </Button>
        </form>
      </StepFormLayout>
    </FirstScreen>
  )
}

interface WorkspaceRowProps {
  /**
   * Only decoration: it is hidden from screen readers, which get the name and the slug as text.
   */
  badge: ReactNode
  name: string
  slug: string
  onClick: () => void
}

function WorkspaceRow({ badge, name, slug, onClick }: WorkspaceRowProps) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="flex items-center gap-3 rounded-lg p-3 text-left shadow-minimal transition-colors hover:bg-muted active:bg-foreground/8"
    >
      <span
        aria-hidden
        className="grid size-8 shrink-0 place-items-center rounded-full bg-foreground/7 text-sm font-medium"
      >
        {badge}
      </span>
      <span className="min-w-0">
        <span className="block truncate text-sm font-medium">{name}</span>
        <span className="block truncate text-xs text-muted-foreground">{slug}</span>
      </span>
    </button>
  )
}
