/*
 * Collects a name and a location for a new workspace and hands the resulting folder path to
 * onCreate. The slug is derived from the name on every render, and useSlugCheck reports whether it
 * is taken and which path it has in the default location. The user may instead pick a parent
 * folder, and the slug is then appended to it. Submit uses the finished check, or runs one itself
 * if there is none yet.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { Label } from '@lumet/ui/controls/Label'
import { useAtomValue } from 'jotai'
import { useId, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { workspacesAtom } from '@/atoms/window-state'
import { orSayWhyNot } from '@/operations/say-why-not'
import { AddWorkspaceActions } from './AddWorkspaceActions'
import { AddWorkspaceStepHeader } from './AddWorkspaceStepHeader'
import { useDirectoryPicker } from './use-directory-picker'
import { useSlugCheck } from './use-slug-check'
import type { WorkspaceFormProps } from './WorkspaceCreationScreen'
import { slugify } from './workspace-slug'

/** Makes a folder for the workspace, named after it. */
export function AddWorkspaceStep_CreateNew({ isBusy, onCreate, onBack }: WorkspaceFormProps) {
  const { t } = useTranslation()
  const id = useId()
  const [name, setName] = useState('')
  const [isCustom, setIsCustom] = useState(false)
  // Kept when the user switches back to the default location, so choosing the custom one again
  // shows the same folder.
  const [customParent, setCustomParent] = useState<string | null>(null)
  const parentPicker = useDirectoryPicker(setCustomParent)
  // Not held in state, so it cannot drift from the name. An empty slug blocks submit.
  const slug = slugify(name)
  const check = useSlugCheck(slug, name)
  // A check that has not finished counts as not taken, so no error flashes up while typing; submit
  // covers that gap.
  const isTaken = check?.exists === true
  // A taken path that no listed workspace has as its rootPath is treated as left behind by a
  // removed one. With an empty list, every taken name falls under this.
  const workspaces = useAtomValue(workspacesAtom)
  // The folder of one that was removed stays, with its sessions.
  const isRemoved = isTaken && workspaces.every(({ rootPath }) => rootPath !== check.path)
  // Choosing a custom location without picking a folder keeps submit off, so customParent is never
  // null when the path is built from it.
  const canSubmit = slug !== '' && !isTaken && (!isCustom || !!customParent)
  // Calls onCreate at most once and does nothing if the name turns out to be taken. A failing
  // check rejects, and the form's handler passes that promise to orSayWhyNot.
  const submit = async () => {
    // Enter often comes before the name was checked.
    const { exists, path } = check ?? (await window.desktopApi.checkWorkspaceSlug(slug, name))
    // With "/data" as the parent and "sales" as the slug, the path is "/data/sales"; for the
    // default location, the path from the check is used unchanged.
    if (!exists) onCreate(isCustom ? `${customParent}/${slug}` : path, name.trim())
  }

  return (
    <form
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        if (canSubmit) void orSayWhyNot(submit(), 'toast.failedToCreateWorkspace')
      }}
    >
      {parentPicker.browser}
      <AddWorkspaceStepHeader
        title={t('workspace.createWorkspace')}
        description={t('workspace.createWorkspaceDesc')}
      />
      <fieldset disabled={isBusy} className="flex min-w-0 flex-col gap-5">
        <div className="flex flex-col gap-1.5">
          <Label htmlFor={id}>{t('workspace.nameLabel')}</Label>
          <Input
            id={id}
            autoFocus
            value={name}
            placeholder={t('workspace.myWorkspace')}
            aria-invalid={isTaken}
            onChange={(event) => setName(event.target.value)}
          />
          {isTaken && (
            <p role="alert" className="text-xs wrap-anywhere text-destructive-text">
              {t('workspace.nameTaken', { name: slug })}
              {isRemoved && <br />}
              {isRemoved && t('workspace.nameOfRemoved', { path: check.path })}
            </p>
          )}
        </div>
        <div role="radiogroup" aria-label={t('workspace.locationLabel')} className="flex flex-col gap-1.5">
          <span className="text-sm font-medium">{t('workspace.locationLabel')}</span>
          <AddWorkspace_RadioOption
            group={id}
            title={t('workspace.defaultLocation')}
            subtitle={t('workspace.underDefaultFolder')}
            isChosen={!isCustom}
            onChoose={() => setIsCustom(false)}
          />
          <AddWorkspace_RadioOption
            group={id}
            title={t('workspace.chooseLocation')}
            subtitle={customParent ?? t('workspace.pickLocation')}
            isChosen={isCustom}
            onChoose={() => setIsCustom(true)}
            action={
              isCustom && (
                <Button type="button" variant="outline" size="sm" onClick={() => void parentPicker.pick()}>
                  {t('common.browse')}
                </Button>
              )
            }
          />
        </div>
        <AddWorkspaceActions
          label={t('common.create')}
          busyLabel={t('workspace.creating')}
          isBusy={isBusy}
          canSubmit={canSubmit}
          onBack={onBack}
        />
      </fieldset>
    </form>
  )
}

interface RadioOptionProps {
  /**
   * Shared as the name of the radio inputs, so the browser treats them as one group and the arrow
   * keys move between them.
   */
  group: string
  title: string
  subtitle: string
  isChosen: boolean
  onChoose: () => void
  /**
   * Rendered outside the label, so clicking it does not count as a click on the radio.
   */
  action?: ReactNode
}

/**
 * The real input is hidden only visually, which keeps keyboard and screen reader use working. The
 * drawn circle follows it through the peer-checked classes, so the input must stay before the
 * circle among its siblings. The subtitle is repeated as a tooltip because a long path is cut off.
 */
function AddWorkspace_RadioOption({ group, title, subtitle, isChosen, onChoose, action }: RadioOptionProps) {
  return (
    <div className="flex min-h-13 items-center gap-3 rounded-lg bg-foreground/4 pr-2.5 has-focus-visible:outline-2 has-focus-visible:outline-ring">
      <label className="flex min-w-0 flex-1 items-center gap-3 py-2 pl-3">
        <input type="radio" name={group} checked={isChosen} onChange={onChoose} className="peer sr-only" />
        <span className="grid size-4 shrink-0 place-items-center rounded-full border border-border-strong peer-checked:border-accent-solid peer-checked:*:bg-accent-solid">
          <span className="size-2 rounded-full" />
        </span>
        <span className="min-w-0">
          <span className="block text-sm">{title}</span>
          <span title={subtitle} className="block truncate text-xs text-muted-foreground">
            {subtitle}
          </span>
        </span>
      </label>
      {action}
    </div>
  )
}
