/*
 * Lets the user choose one of a server's workspaces or name a new one. The parent holds both
 * values, and chosenId alone decides which of the two views is shown. A link in each view leads to
 * the other by calling onChoose.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { Label } from '@lumet/ui/controls/Label'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { OptionSelect } from '@/components/ui/OptionSelect'

/** Chosen in place of a workspace that the server has. */
export const CREATE_NEW = '__create_new__'

interface ServerWorkspaceFieldProps {
  workspaces: { id: string; name: string }[]
  /**
   * Holds the id of a workspace, CREATE_NEW, or undefined while nothing is chosen. Whoever uses it
   * as an id has to rule out the other two first.
   */
  chosenId: string | undefined
  onChoose: (id: string | undefined) => void
  /**
   * Switching between the views only calls onChoose, so a name that was typed is still there when
   * the user comes back, as long as the parent keeps it.
   */
  newName: string
  onNewNameChange: (name: string) => void
}

/** Which workspace of the server it shall be, or the name of a new one. */
export function ServerWorkspaceField(props: ServerWorkspaceFieldProps) {
  const { workspaces, chosenId, onChoose, newName, onNewNameChange } = props
  const { t } = useTranslation()
  const id = useId()
  // What the way back to the list chooses. With exactly one workspace that one is taken at once;
  // with two or more it is undefined, and the user has to pick.
  const only = workspaces.length === 1 ? workspaces[0]!.id : undefined
  // The link back is shown only if there is a workspace to go back to. An empty list doesn't lead
  // to this view by itself: the parent has to pass CREATE_NEW.
  if (chosenId === CREATE_NEW) {
    return (
      <div className="flex flex-col items-start gap-1.5">
        <Label htmlFor={id}>{t('workspace.remoteNameLabel')}</Label>
        <Input
          id={id}
          value={newName}
          placeholder={t('workspace.myRemoteWorkspace')}
          onChange={(event) => onNewNameChange(event.target.value)}
        />
        <p className="text-xs text-muted-foreground">{t('workspace.remoteNameNote')}</p>
        {workspaces.length > 0 && (
          <Button type="button" variant="link" className="h-auto px-0" onClick={() => onChoose(only)}>
            {t('workspace.useExisting')}
          </Button>
        )}
      </div>
    )
  }
  return (
    <div className="flex flex-col items-start gap-1.5">
      <Label htmlFor={id}>{t('workspace.workspaceLabel')}</Label>
      <OptionSelect
        id={id}
        className="w-full"
        value={chosenId ?? ''}
        onValueChange={onChoose}
        options={workspaces.map(({ id, name }) => ({ value: id, label: name }))}
        placeholder={t('workspace.selectWorkspacePlaceholder')}
      />
      <Button type="button" variant="link" className="h-auto px-0" onClick={() => onChoose(CREATE_NEW)}>
        {t('workspace.createOnServer')}
      </Button>
    </div>
  )
}
