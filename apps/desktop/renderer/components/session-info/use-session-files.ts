import type { SessionFile } from '@lumet/shared/protocol/session-requests'
import { useEffect, useState } from 'react'
import { restoreSessionFileWatch } from './session-files'

interface Listing {
  files: SessionFile[]
  isLoading: boolean
}

/** The server watches one folder for each window. A list that is closing must not end the watch of the next one. */
let watching: object | undefined

/** What lies in a session's folder, kept current while it is shown. */
export function useSessionFiles(sessionId: string): Listing {
  const [listing, setListing] = useState<Listing>({ files: [], isLoading: true })
  useEffect(() => {
    const api = window.desktopApi
    let lastLoad = 0
    const load = async () => {
      const number = ++lastLoad
      setListing(({ files }) => ({ files, isLoading: true }))
      const files = await api.getSessionFiles(sessionId).catch((error: unknown) => {
        console.error('Failed to load session files:', error)
        return []
      })
      if (number === lastLoad) setListing({ files, isLoading: false })
    }
    void load()
    const own = (watching = {})
    void Promise.resolve(api.watchSessionFiles(sessionId)).catch(() => {})
    const stopChanges = api.onSessionFilesChanged((changedId) => changedId === sessionId && void load())
    const stopReconnects = api.onReconnected(() => void restoreSessionFileWatch(api, sessionId, load))
    return () => {
      lastLoad = Infinity
      stopChanges()
      stopReconnects()
      if (watching === own) void Promise.resolve(api.unwatchSessionFiles()).catch(() => {})
    }
  }, [sessionId])
  return listing
}
