/*
 * A form that turns a folder on disk into a request for a workspace. The picker's callback fills
 * in both the folder and a suggested name; the name field only appears after that, and submitting
 * hands the two to the parent's onCreate. Nothing is made here: the parent runs the request and
 * sets isBusy, which disables the whole fieldset meanwhile.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { Label } from '@lumet/ui/controls/Label'
import { useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { AddWorkspaceActions } from './AddWorkspaceActions'
import { AddWorkspaceStepHeader } from './AddWorkspaceStepHeader'
import { useDirectoryPicker } from './use-directory-picker'
import type { WorkspaceFormProps } from './WorkspaceCreationScreen'

/** Makes a workspace of a folder that the user has. */
export function AddWorkspaceStep_OpenFolder({ isBusy, onCreate, onBack }: WorkspaceFormProps) {
  const { t } = useTranslation()
  const id = useId()
  const [folder, setFolder] = useState<string | null>(null)
  const [name, setName] = useState('')
  const picker = useDirectoryPicker((path) => {
    setFolder(path)
    // The last segment of the path becomes the suggested name, with either kind of slash:
    // "C:\work\site" gives "site". A path that ends in a slash, such as "/", has an empty last
    // segment, so the whole path is used instead. Picking again overwrites a name that was typed.
    setName(path.split(/[\\/]/).at(-1) || path)
  })

  return (
    <form
      onSubmit={(event) => {
        event.preventDefault()
        // The same condition as canSubmit below. A name of spaces only counts as empty, and what
        // goes out is trimmed.
        if (folder && name.trim()) onCreate(folder, name.trim())
      }}
    >
      {picker.browser}
      <AddWorkspaceStepHeader
        title={t('workspace.chooseExistingFolder')}
        description={t('workspace.chooseExistingFolderDesc')}
      />
      <fieldset disabled={isBusy} className="flex min-w-0 flex-col gap-5">
        <div className="flex items-center gap-3 rounded-lg bg-foreground/4 py-2 pr-2 pl-3 text-sm">
          <span title={folder ?? undefined} className="min-w-0 flex-1 truncate text-muted-foreground">
            {folder ?? t('workspace.noFolderSelected')}
          </span>
          <Button type="button" variant="outline" size="sm" autoFocus onClick={() => void picker.pick()}>
            {t('common.browse')}
          </Button>
        </div>
        {folder !== null && (
          <div className="flex flex-col gap-1.5">
            <Label htmlFor={id}>{t('workspace.nameLabel')}</Label>
            <Input
              id={id}
              value={name}
              placeholder={t('workspace.myWorkspace')}
              onChange={(event) => setName(event.target.value)}
            />
          </div>
        )}
        <AddWorkspaceActions
          label={t('common.open')}
          busyLabel={t('workspace.opening')}
          isBusy={isBusy}
          canSubmit={folder !== null && name.trim() !== ''}
          onBack={onBack}
        />
      </fieldset>
    </form>
  )
}
