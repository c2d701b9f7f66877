import { useEffect, useState } from 'react'

/** What the user tells the agent of the business: a text, and files of this machine. */
export function useBusinessKnowledge(onError: (error: unknown) => void) {
  const [text, setText] = useState('')
  const [files, setFiles] = useState<string[]>([])
  /** What can be shown of the files; one that holds no text never comes in. */
  const [fileTexts, setFileTexts] = useState<ReadonlyMap<string, string>>(new Map())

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
