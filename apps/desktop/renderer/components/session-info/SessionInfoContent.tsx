/*
 * Shows the editable name of a session above its files. The stored name goes through
 * useRenameWhileTyping, which gives back the text to display and calls onRenameSession once the
 * typing pauses or the field unmounts. The component is the default export because
 * SessionInfoPopover loads it with lazy.
 */
import { Input } from '@lumet/ui/controls/Input'
import { Label } from '@lumet/ui/controls/Label'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { useSessionField } from '@/hooks/use-session-field'
import { SessionFilesSection } from './SessionFilesSection'
import { useRenameWhileTyping } from './use-rename-while-typing'

/** A session's name, which changes as it is typed, and its files. */
export default function SessionInfoContent({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation()
  const { onRenameSession } = useAppShellContext()
  // Without a name the field is empty rather than undefined, which keeps the input controlled and
  // shows the placeholder.
  const storedName = useSessionField(sessionId, 'name') ?? ''
  const folder = useSessionField(sessionId, 'sessionFolderPath')
  // The field displays name.text, since the stored name lags behind the typing and is sent without
  // outer blanks.
  const name = useRenameWhileTyping(storedName, (name) => onRenameSession(sessionId, name))
  const id = useId()
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-4">
      <div className="flex shrink-0 flex-col gap-1.5 px-2">
        <Label htmlFor={id} className="text-xs text-muted-foreground">
          {t('chat.title')}
        </Label>
        <Input
          id={id}
          value={name.text}
          placeholder={t('chat.titlePlaceholder')}
          onChange={({ target }) => name.change(target.value)}
        />
      </div>
      <SessionFilesSection sessionId={sessionId} sessionFolderPath={folder} className="flex-1" />
    </div>
  )
}
