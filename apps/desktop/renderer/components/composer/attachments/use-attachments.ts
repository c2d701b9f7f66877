import { utf8ByteLength } from '@lumet/core/text-elements'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { useChat } from '@/contexts/chat-context'
import { usePageEvent } from '@/hooks/use-page-event'
import { getNextPastedNumber, namePastedFiles, sortFilesForAttachmentInput } from '@/lib/attachment-files'
import { readFileAsAttachment } from './read-file-attachment'

/** The files that go with a chat's next message: its draft's, which others change too. */
export function useAttachments() {
  const { t } = useTranslation()
  const { sessionId, draft } = useChat()
  const [attachments, setAttachments] = useState(draft.getAttachments)
  const [loadingCount, setLoadingCount] = useState(0)
  const latest = useRef(attachments)
  // While a file is read, the session may get another id.
  const { setDraft } = useStableCallbacks({ setDraft: draft.setAttachments })
  const show = (list: FileAttachment[]) => {
    latest.current = list
    setAttachments(list)
  }
  const change = (list: FileAttachment[]) => {
    show(list)
    setDraft(list)
  }
  usePageEvent('lumet:restore-input', (restored) => {
    if (restored.sessionId === sessionId) show(restored.attachments)
  })
  useEffect(() => void draft.loadAttachments(), [draft])

  /** One after the other; each is there as soon as it is read. */
  const add = async (files: File[], names: string[] = files.map(({ name }) => name)) => {
    setLoadingCount((count) => count + files.length)
    for (const [index, file] of files.entries()) {
      try {
        const attachment = await readFileAsAttachment(file, names[index])
        change([...latest.current, attachment])
      } catch (error) {
        void window.desktopApi?.debugLog?.('[FreeFormInput] Failed to read file:', String(error))
        toast.error(t('toast.failedToOpenFile'), { description: names[index] })
      }
      setLoadingCount((count) => count - 1)
    }
  }

  return {
    attachments,
    loadingCount,
    get latest() {
      return latest.current
    },
    add,
    addPasted(files: Iterable<File>) {
      const sorted = sortFilesForAttachmentInput([...files])
      return add(sorted, namePastedFiles(sorted, latest.current))
    },
    addText(text: string) {
      const name = `pasted-text-${getNextPastedNumber('text', latest.current)}.txt`
      const size = utf8ByteLength(text)
      change([...latest.current, { type: 'text', path: name, name, mimeType: 'text/plain', text, size }])
    },
    remove: (index: number) => change(latest.current.filter((_, at) => at !== index)),
    clear: () => latest.current.length > 0 && change([]),
  }
}
