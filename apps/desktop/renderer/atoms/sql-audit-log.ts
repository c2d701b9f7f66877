import { atom } from 'jotai'

/** A statement that was run in the SQL console of this window. */
export interface AuditLogEntry {
  id: number
  timestamp: string
  sql: string
  success: boolean
  duration: string
  rowCount?: number
  error?: string
}

const LONGEST = 100

let lastId = 0

/** The newest first. */
const auditLogAtom = atom<AuditLogEntry[]>([])

export const addAuditLogEntry = atom(null, (_get, set, entry: Omit<AuditLogEntry, 'id'>) => {
  lastId += 1
  const added = { id: lastId, ...entry }
  set(auditLogAtom, (entries) => [added, ...entries].slice(0, LONGEST))
})
