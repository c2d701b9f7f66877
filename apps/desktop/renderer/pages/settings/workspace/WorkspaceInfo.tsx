/*
 * Shows a workspace's name and icon and lets the user change both, unless the workspace is
 * protected. The name is held by the parent: a dialog asks for the new one and hands it to
 * `onRename`. The icon goes another way: its row reads and writes the file through a hook of its
 * own and then asks the shell to refresh the workspaces.
 */
import { isProtectedWorkspace } from '@lumet/shared/config/workspaces/protected-workspace'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { Button } from '@lumet/ui/controls/Button'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { nameWith } from '@lumet/ui/lib/name-with'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsRow } from '@/components/settings/SettingsRow'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { RenameDialog } from '@/components/ui/RenameDialog'
import { getWorkspaceDisplayName } from '@/components/workspace/workspace-name'
import { WorkspaceAvatar } from '@/components/workspace/WorkspaceAvatar'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { sayWhyNot } from '@/operations/say-why-not'
import { ICON_TYPES, useWorkspaceIconFile } from './use-workspace-icon-file'

export interface WorkspaceInfoProps {
  workspace: Workspace
  /** As it is stored by now. */
  name: string
  /**
   * Called only with a name that differs from `name`.
   */
  onRename: (name: string) => void
}

export function WorkspaceInfo({ workspace, name, onRename }: WorkspaceInfoProps) {
  const { t } = useTranslation()
  const [isRenaming, setRenaming] = useState(false)
  const isFixed = isProtectedWorkspace(workspace)
  // A protected workspace appears under a display name made with the translation function, the
  // others under the stored name. The dialog edits `name`, and it can't be opened where the two
  // may differ.
  const shownName = isFixed ? getWorkspaceDisplayName(t, workspace) : name
  return (
    <SettingsSection title={t('settings.workspace.workspaceInfo')}>
      <SettingsCard>
        <SettingsRow
          label={t('common.name')}
          description={shownName || t('settings.workspace.untitled')}
          action={
            !isFixed && (
              <Button
                variant="outline"
                size="sm"
                aria-label={nameWith(t('common.edit'), t('common.name'))}
                onClick={() => setRenaming(true)}
              >
                {t('common.edit')}
              </Button>
            )
          }
        />
        <IconRow workspaceId={workspace.id} name={shownName} isFixed={isFixed} />
      </SettingsCard>
      {isRenaming && (
        <RenameDialog
          title={t('settings.workspace.renameWorkspace')}
          placeholder={t('settings.workspace.enterWorkspaceName')}
          value={name}
          onSubmit={(newName) => newName !== name && onRename(newName)}
          onClose={() => setRenaming(false)}
        />
      )}
    </SettingsSection>
  )
}

/**
 * The picture and, unless the workspace is protected, a button that opens the hidden file input by
 * a click on its ref. The avatar gets the shown name besides the URL, since there may be no icon.
 */
function IconRow({ workspaceId, name, isFixed }: { workspaceId: string; name: string; isFixed: boolean }) {
  const { t } = useTranslation()
  const { onRefreshWorkspaces } = useAppShellContext()
  const { iconUrl, upload } = useWorkspaceIconFile(workspaceId)
  const [isUploading, setUploading] = useState(false)
  const inputRef = useRef<HTMLInputElement>(null)
  // The shell is asked to refresh only after the upload has succeeded. A failure skips that and is
  // reported instead. `finally` ends the upload state in both cases, as the button would otherwise
  // stay disabled and the spinner would stay.
  const change = async (file: File) => {
    setUploading(true)
    try {
      await upload(file)
      onRefreshWorkspaces?.()
    } catch (error) {
      sayWhyNot(error, 'settings.workspace.iconNotChanged')
    } finally {
      setUploading(false)
    }
  }
  return (
    <SettingsRow
      label={t('settings.workspace.icon')}
      action={
        !isFixed && (
          <>
            <input
              ref={inputRef}
              type="file"
              hidden
              accept={ICON_TYPES}
              aria-label={t('settings.workspace.icon')}
              onChange={({ target }) => {
                // The file has to be taken out before the value is reset, because the reset
                // empties the input's list. Without a chosen file, `file` is undefined and nothing
                // is uploaded.
                const [file] = target.files ?? []
                // So that the same file can be chosen again.
                target.value = ''
                if (file) void change(file)
              }}
            />
            <Button
              variant="outline"
              size="sm"
              disabled={isUploading}
              aria-label={nameWith(t('settings.workspace.icon'), t('common.change'))}
              onClick={() => inputRef.current?.click()}
            >
              {t(isUploading ? 'common.uploading' : 'common.change')}
            </Button>
          </>
        )
      }
    >
      {isUploading ? (
        <Spinner className="text-lg" />
      ) : (
        <WorkspaceAvatar name={name} iconUrl={iconUrl} className="size-6 ring-1 ring-border" />
      )}
    </SettingsRow>
  )
}
