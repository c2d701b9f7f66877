/*
 * Remembers which session diagnoses which data source, with a new map for each change so that
 * readers notice.
 */
import { atom } from 'jotai'

/** By workspace and data source, the session in which it is diagnosed. */
export const diagnosisSessionsAtom = atom<ReadonlyMap<string, string>>(new Map<string, string>())

/**
 * Quoting keeps apart what a plain join could merge, such as a-b with c and a with b-c.
 */
export const diagnosisKey = (workspaceId: string, dataSourceId: string): string =>
  JSON.stringify([workspaceId, dataSourceId])

export const keepDiagnosisAtom = atom(null, (get, set, key: string, sessionId: string | undefined) => {
  const sessions = new Map(get(diagnosisSessionsAtom))
  if (sessionId) sessions.set(key, sessionId)
  else sessions.delete(key)
  set(diagnosisSessionsAtom, sessions)
})

export const renameDiagnosisAtom = atom(null, (get, set, previousId: string, sessionId: string) => {
  // Walks the map as first read; each write goes into a copy.
  for (const [key, id] of get(diagnosisSessionsAtom)) {
    if (id === previousId) set(keepDiagnosisAtom, key, sessionId)
  }
})
