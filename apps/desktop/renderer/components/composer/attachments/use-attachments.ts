import { utf8ByteLength } from '@lumet/core/text-elements'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { useInsertionEffect, useLayoutEffect, useRef, useState } from 'react'
import { getNextPastedNumber, namePastedFiles, sortFilesForAttachmentInput } from '@/lib/attachment-files'
import { readFileAsAttachment } from './read-file-attachment'

const NONE: FileAttachment[] = []

/** The files that go with the next message. The owner hears of the user's own changes, not of lists that it gave. */
export function useAttachments(
  ownersList: FileAttachment[] = NONE,
  onChange: ((attachments: FileAttachment[]) => void) | undefined,
) {
  const [attachments, setAttachments] = useState(ownersList)
  const [loadingCount, setLoadingCount] = useState(0)
  const latest = useRef(ownersList)
  const given = useRef(ownersList)
  const latestReport = useRef(onChange)
  useInsertionEffect(() => {
    latestReport.current = onChange
  })

  const set = (list: FileAttachment[]) => {
    latest.current = list
    setAttachments(list)
  }
  const change = (list: FileAttachment[]) => {
    set(list)
    latestReport.current?.(list)
  }

  useLayoutEffect(() => {
    const isSame = isSameList(ownersList, given.current) || isSameList(ownersList, latest.current)
    given.current = ownersList
    if (!isSame) set(ownersList)
  }, [ownersList])

  /** One after the other; each is there as soon as it is read. */
  const add = async (files: File[], names: string[] = files.map(({ name }) => name)) => {
    setLoadingCount((count) => count + files.length)
    for (const [index, file] of files.entries()) {
      try {
        const attachment = await readFileAsAttachment(file, names[index])
        change([...latest.current, attachment])
      } catch (error) {
        void window.desktopApi?.debugLog?.('[FreeFormInput] Failed to read file:', String(error))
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

const isSameList = (a: FileAttachment[], b: FileAttachment[]) =>
  a.length === b.length && a.every((attachment, index) => attachment === b[index])
