import { asSearched } from '@lumet/core/plain-signs'
import type { FileSearchResult } from '@lumet/shared/protocol/file-requests'
import { useEffect, useRef, useState } from 'react'
import { rendererLog } from '@/lib/logging/renderer-log'

const DELAY_MS = 150
/** The server finds no more. */
const MAX_FOUND = 50

interface Answer {
  folder: string
  query: string
  files: FileSearchResult[]
}

export interface FileSearch {
  files: FileSearchResult[]
  /** What is typed was not looked for yet. */
  isSearching: boolean
}

const NONE: FileSearchResult[] = []

/** Whether it holds all files that the text can mean. */
const answers = (answer: Answer | undefined, folder: string, query: string) =>
  answer !== undefined &&
  answer.folder === folder &&
  (answer.query === query || (answer.files.length < MAX_FOUND && query.includes(answer.query)))

/** The files of a folder whose path holds a text. A search reads the whole folder: there is at most one at a time. */
export function useFileSearch(folder: string | undefined, typed: string): FileSearch {
  const query = asSearched(typed.trim())
  const [answer, setAnswer] = useState<Answer>()
  const isUnderWay = useRef(false)
  const isWanted = Boolean(folder && query)
  const isAnswered = isWanted && answers(answer, folder!, query)

  useEffect(() => {
    if (!isWanted || isAnswered || isUnderWay.current) return
    const search = async () => {
      isUnderWay.current = true
      const files = await window.desktopApi.searchFiles(folder!, query).catch((error: unknown) => {
        rendererLog.warn('[mention] Failed to search files:', String(error))
        return NONE
      })
      isUnderWay.current = false
      // Drawn anew, what was typed meanwhile is searched.
      setAnswer({ folder: folder!, query, files })
    }
    const timer = setTimeout(() => void search(), DELAY_MS)
    return () => clearTimeout(timer)
  }, [folder, query, isWanted, isAnswered, answer])

  // Each opening of the menu looks at the folder anew.
  if (!isWanted && answer) setAnswer(undefined)
  return { files: isAnswered ? answer!.files : NONE, isSearching: isWanted && !isAnswered }
}
