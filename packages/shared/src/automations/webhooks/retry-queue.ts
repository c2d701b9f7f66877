import { randomUUID } from 'node:crypto'
import { chmodSync, existsSync } from 'node:fs'
import { join } from 'node:path'
import * as z from 'zod'
import { withFileLockSync } from '../../utils/file-lock'
import { atomicWriteFileSync, ifDriveCan } from '../../utils/json-files'
import { WebhookActionSchema } from '../automations-schema'
import { appendJsonLine, joinLines, readLines } from '../history/json-lines'

export const AUTOMATIONS_RETRY_QUEUE_FILE = 'automations-retry-queue.jsonl'

/** Credentials may stand in the actions. */
const FILE_MODE = 0o600

const RetryQueueEntrySchema = z.object({
  id: z.string(),
  matcherId: z.string(),
  /** As it stands among the automations. */
  action: WebhookActionSchema,
  /** Of its event, to fill the action in with when it is sent. */
  eventVariables: z.record(z.string(), z.string()),
  /** The address without secrets. */
  expandedUrl: z.string(),
  /** How many attempts were made from the queue. */
  deferredAttempt: z.number(),
  nextRetryAt: z.number(),
  createdAt: z.number(),
  lastError: z.string().optional(),
})

export type RetryQueueEntry = z.infer<typeof RetryQueueEntrySchema>

export type NewRetryQueueEntry = Omit<RetryQueueEntry, 'id' | 'createdAt' | 'deferredAttempt'>

export function addToRetryQueue(workspaceRoot: string, entry: NewRetryQueueEntry): RetryQueueEntry {
  const path = join(workspaceRoot, AUTOMATIONS_RETRY_QUEUE_FILE)
  const createdAt = Date.now()
  const id = `${entry.matcherId}-${createdAt}-${randomUUID().slice(0, 8)}`
  requireFolder(workspaceRoot)
  const added = { id, ...entry, deferredAttempt: 0, createdAt }
  withFileLockSync(path, () => {
    if (existsSync(path)) ifDriveCan(() => chmodSync(path, FILE_MODE))
    appendJsonLine(path, added, { mode: FILE_MODE })
  })
  return added
}

/** The lock would make a workspace's folder anew that was deleted, or whose drive is away. */
function requireFolder(workspaceRoot: string): void {
  if (!existsSync(workspaceRoot)) throw new Error(`${workspaceRoot} is away`)
}

/** Without the lines that are damaged. */
export function readRetryQueue(workspaceRoot: string): RetryQueueEntry[] {
  return readLines(join(workspaceRoot, AUTOMATIONS_RETRY_QUEUE_FILE)).flatMap(
    (line) => parseEntry(line) ?? [],
  )
}

function parseEntry(line: string): RetryQueueEntry | undefined {
  try {
    return RetryQueueEntrySchema.safeParse(JSON.parse(line)).data
  } catch {
    return undefined
  }
}

/** Puts the entry as it is now in its old place, or takes it out. One that somebody else took out stays away. */
export function replaceInRetryQueue(workspaceRoot: string, id: string, next?: RetryQueueEntry): void {
  const path = join(workspaceRoot, AUTOMATIONS_RETRY_QUEUE_FILE)
  requireFolder(workspaceRoot)
  withFileLockSync(path, () => {
    const entries = readRetryQueue(workspaceRoot).flatMap((entry) => (entry.id === id ? (next ?? []) : entry))
    atomicWriteFileSync(path, joinLines(entries.map((entry) => JSON.stringify(entry))), { mode: FILE_MODE })
  })
}
