import { utf8ByteLength } from '@lumet/core/text-elements'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { useChat } from '@/contexts/chat-context'
import { usePageEvent } from '@/hooks/use-page-event'
import {
  getNextPastedNumber,
  namePastedFiles,
  sortFilesForAttachmentInput,
} from '@/lib/composer/attachment-files'
import { readFileAsAttachment } from './read-file-attachment'

/** Each waits for its small picture from the server. */
const FILES_AT_ONCE = 10

/** The files that go with a chat's next message: its draft's, which others change too. */
export function useAttachments() {
  const { t } = useTranslation()
  const { sessionId, draft } = useChat()
  const [attachments, setAttachments] = useState(draft.getAttachments)
  const [loadingCount, setLoadingCount] = useState(0)
  /** What is pasted meanwhile gets other names. */
  const namesBeingRead = useRef<string[]>([])
  // While a file is read, the session may get another id, or be left and shown again.
  const { getLatest, change } = useStableCallbacks({
    getLatest: draft.getAttachments,
    change: draft.setAttachments,
  })
  usePageEvent('lumet:restore-input', (restored) => {
    if (restored.sessionId === sessionId) setAttachments(restored.attachments)
  })
  useEffect(() => void draft.loadAttachments(), [draft])

  const read = async (file: File, name: string) => {
    try {
      return [await readFileAsAttachment(file, name)]
    } catch (error) {
      void window.desktopApi?.debugLog?.('[FreeFormInput] Failed to read file:', String(error))
      toast.error(t('toast.failedToOpenFile'), { description: name })
      return []
    }
  }

  /** A few at a time, in their order; each is there as soon as those beside it are read. */
  const add = async (files: File[], names: string[] = files.map(({ name }) => name)) => {
    setLoadingCount((count) => count + files.length)
    namesBeingRead.current.push(...names)
    for (let start = 0; start < files.length; start += FILES_AT_ONCE) {
      const some = files.slice(start, start + FILES_AT_ONCE)
      const added = await Promise.all(some.map((file, i) => read(file, names[start + i]!)))
      change([...getLatest(), ...added.flat()])
      setLoadingCount((count) => count - some.length)
    }
    namesBeingRead.current = namesBeingRead.current.filter((name) => !names.includes(name))
  }

  return {
    attachments,
    loadingCount,
    getLatest,
    add,
    addPasted(files: Iterable<File>) {
      const sorted = sortFilesForAttachmentInput([...files])
      const others = [...getLatest(), ...namesBeingRead.current.map((name) => ({ name }))]
      return add(sorted, namePastedFiles(sorted, others))
    },
    addText(text: string) {
      const name = `pasted-text-${getNextPastedNumber('text', getLatest())}.txt`
      const size = utf8ByteLength(text)
      change([...getLatest(), { type: 'text', path: name, name, mimeType: 'text/plain', text, size }])
    },
    remove: (index: number) => change(getLatest().filter((_, at) => at !== index)),
    clear: () => getLatest().length > 0 && change([]),
  }
}
