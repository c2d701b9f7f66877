import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { windowServerUrlAtom } from '@/atoms/window-state'
import { forgetBegunForm, keepBegunForm, readBegunForm } from '@/lib/storage/begun-forms'

/** What the user tells the agent of the business: a text, and files of this machine. */
export function useBusinessKnowledge(database: string, onError: (error: unknown) => void) {
  const form = `business knowledge ${useAtomValue(windowServerUrlAtom)} ${database}`
  const [begun] = useState(() => readBegunForm<{ text: string; files: string[] }>(form))
  const [text, setText] = useState(begun?.text ?? '')
  const [files, setFiles] = useState(begun?.files ?? [])
  /** What can be shown of the files; one that holds no text never comes in. */
  const [fileTexts, setFileTexts] = useState<ReadonlyMap<string, string>>(new Map())

  useEffect(() => {
    if (text || files.length > 0) keepBegunForm(form, { text, files })
    else forgetBegunForm(form)
  }, [form, text, files])
  useEffect(() => {
    for (const path of files.filter((each) => !fileTexts.has(each))) {
      void window.desktopApi
        .readUserAttachment(path)
        .then((file) => {
          const shown = file?.text
          if (shown !== undefined) setFileTexts((known) => new Map(known).set(path, shown))
        })
        .catch(() => {})
    }
    // Each file is asked for when it is added, not whenever another one has answered.
    // eslint-disable-next-line react-hooks/exhaustive-deps
  }, [files])

  return {
    text,
    setText,
    files,
    fileTexts,
    isGiven: text.trim() !== '' || files.length > 0,
    addFiles: async () => {
      try {
        const chosen = await window.desktopApi.openFileDialog()
        setFiles((known) => [...new Set([...known, ...chosen])])
      } catch (error) {
        onError(error)
      }
    },
    removeFile: (path: string) => setFiles((known) => known.filter((each) => each !== path)),
  }
}

export type BusinessKnowledge = ReturnType<typeof useBusinessKnowledge>
