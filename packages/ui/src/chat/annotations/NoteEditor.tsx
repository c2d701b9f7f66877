/*
 * Lets the user write or change the note on a quoted passage and save it, with or without sending
 * it. What is typed lives in local state and is told upwards through onWrite, while the save
 * buttons and the Enter key end in the same save. A save that fails gives the editor back with its
 * text; after one that succeeds it stays locked, so the owner has to close it.
 */
import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import { Trash2 } from 'lucide-react'
import { useEffect, useState, type KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '../../controls/Button'
import { IconButton } from '../../controls/IconButton'
import { Textarea } from '../../controls/Textarea'
import { noteOf } from './follow-ups'

export interface NoteEditorProps {
  /** The one that is changed; nothing for a new one. */
  annotation?: AnnotationV1
  quote: string
  sendMessageKey: 'enter' | 'cmd-enter'
  canSend: boolean
  /** Hears what was typed and is neither saved nor being saved; nothing while the note is only read. */
  onWrite: (note: string) => void
  onSave: (note: string, sends: boolean) => Promise<void>
  onCancel: () => void
  onRemove?: () => void
}

export function NoteEditor({
  annotation,
  quote,
  sendMessageKey,
  canSend,
  onWrite,
  onSave,
  onCancel,
  onRemove,
}: NoteEditorProps) {
  const { t } = useTranslation()
  const saved = annotation ? noteOf(annotation) : ''
  // Held as it was when the editor opened, so an annotation that changes meanwhile neither
  // replaces what is typed nor makes untouched text count as written.
  const [opened] = useState(saved)
  const [note, setNote] = useState(opened)
  const [isSaving, setIsSaving] = useState(false)
  const isEmpty = note.trim() === ''
  // Runs again whenever onWrite is another function, so the owner should pass a stable one. A
  // failed save turns isSaving off and thereby reports the note once more.
  useEffect(() => onWrite(isSaving || note === opened ? '' : note), [onWrite, note, opened, isSaving])

  const save = async (sends: boolean) => {
    if (isEmpty || isSaving) return
    setIsSaving(true)
    try {
      await onSave(note.trim(), sends)
    } catch {
      // The page has said why; the note stays here to be tried again.
      setIsSaving(false)
    }
  }
  const press = (event: KeyboardEvent) => {
    // While an input method is composing a word, Enter only accepts that word.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || event.shiftKey) return
    const hasCommand = event.metaKey || event.ctrlKey
    if (sendMessageKey === 'cmd-enter' && !hasCommand) return
    event.preventDefault()
    // With 'enter', Enter saves and Ctrl+Enter also sends if canSend allows it. With 'cmd-enter',
    // a plain Enter was already left to the textarea as a new line, and Ctrl+Enter saves without
    // sending.
    void save(sendMessageKey === 'enter' && hasCommand && canSend)
  }
  return (
    <div className="flex flex-col gap-2.5">
      <blockquote className="line-clamp-2 border-l-2 border-border-strong pl-2.5 text-xs text-muted-foreground">
        {quote}
      </blockquote>
      <Textarea
        autoFocus
        value={note}
        placeholder={t('chat.annotationPlaceholder')}
        aria-label={t('chat.followUp')}
        onChange={(event) => setNote(event.target.value)}
        onKeyDown={press}
        className="max-h-60"
      />
      <div className="flex flex-wrap items-center justify-end gap-2">
        {onRemove && (
          <IconButton icon={Trash2} label={t('common.remove')} onClick={onRemove} className="mr-auto" />
        )}
        <Button type="button" variant="ghost" size="sm" onClick={onCancel}>
          {t('common.cancel')}
        </Button>
        {canSend && (
          <Button
            type="button"
            variant="secondary"
            size="sm"
            disabled={isEmpty || isSaving}
            onClick={() => void save(true)}
          >
            {t('chat.followUpSaveAndSend')}
          </Button>
        )}
        <Button
          type="button"
          size="sm"
          disabled={isEmpty || isSaving || note.trim() === saved}
          onClick={() => void save(false)}
        >
          {t('common.save')}
        </Button>
      </div>
    </div>
  )
}
