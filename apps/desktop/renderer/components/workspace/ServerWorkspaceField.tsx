import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { Label } from '@lumet/ui/controls/Label'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@lumet/ui/controls/Select'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'

/** Chosen in place of a workspace that the server has. */
export const CREATE_NEW = '__create_new__'

interface ServerWorkspaceFieldProps {
  workspaces: { id: string; name: string }[]
  chosenId: string | undefined
  onChoose: (id: string | undefined) => void
  newName: string
  onNewNameChange: (name: string) => void
}

/** Which workspace of the server it shall be, or the name of a new one. */
export function ServerWorkspaceField(props: ServerWorkspaceFieldProps) {
  const { workspaces, chosenId, onChoose, newName, onNewNameChange } = props
  const { t } = useTranslation()
  const id = useId()
  const only = workspaces.length === 1 ? workspaces[0]!.id : undefined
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
      <Select value={chosenId ?? ''} onValueChange={onChoose}>
        <SelectTrigger id={id} className="w-full">
          <SelectValue placeholder={t('workspace.selectWorkspacePlaceholder')} />
        </SelectTrigger>
        <SelectContent>
          {workspaces.map((workspace) => (
            <SelectItem key={workspace.id} value={workspace.id}>
              {workspace.name}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
      <Button type="button" variant="link" className="h-auto px-0" onClick={() => onChoose(CREATE_NEW)}>
        {t('workspace.createOnServer')}
      </Button>
    </div>
  )
}
