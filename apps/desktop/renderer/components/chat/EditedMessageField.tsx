/*
 * Wraps the composer's rich text input as the field for editing a message, fed with skills,
 * sources and the workspace from atoms. `autoFocus` is taken out of the props and carried out by
 * an effect through the input's handle; the other props are passed on last, so they win over the
 * defaults set here.
 */
import type { MessageFieldProps } from '@lumet/ui/chat/MessageEditor'
import { FIELD } from '@lumet/ui/controls/Input'
import { cn } from '@lumet/ui/lib/cn'
import { useAtomValue } from 'jotai'
import { useEffect, useRef } from 'react'
import { skillsAtom, sourcesAtom } from '@/atoms/page-cells'
import { windowWorkspaceAtom } from '@/atoms/window-state'
import type { RichTextInputHandle } from '@/components/composer/rich-text/rich-text-input-handle'
import { RichTextInput } from '@/components/composer/rich-text/RichTextInput'

/** Shows the mentions of a sent message as the composer does. */
export function EditedMessageField({ autoFocus, ...props }: MessageFieldProps) {
  const field = useRef<RichTextInputHandle>(null)
  useEffect(() => {
    if (!autoFocus) return
    // Start and end are both the text's length, which puts the caret behind the last character
    // with nothing selected.
    const { current } = field
    current?.setSelectionRange(current.value.length, current.value.length)
    current?.focus()
  }, [autoFocus])
  return (
    <div className={cn(FIELD, 'focus-within:border-transparent focus-within:outline-ring')}>
      <RichTextInput
        ref={field}
        skills={useAtomValue(skillsAtom)}
        sources={useAtomValue(sourcesAtom)}
        workspaceId={useAtomValue(windowWorkspaceAtom)?.slug}
        className="max-h-96 min-h-16 overflow-y-auto px-2.5 py-1.5 text-base"
        {...props}
      />
    </div>
  )
}
