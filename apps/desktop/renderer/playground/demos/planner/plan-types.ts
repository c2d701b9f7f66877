export interface PlannerProject {
  id: string
  name: string
  installationHint: string
}

/** A section of a project's list. */
export interface PlannerHeading {
  id: string
  projectId: string
  title: string
  sortOrder: number
}

export type TaskState = 'todo' | 'in_progress' | 'done' | 'cancelled'

export interface PlannerTask {
  id: string
  headingId: string
  title: string
  /** Markdown. */
  notes: string
  state: TaskState
  due: string
}

/** What is kept of an agent's session that tasks link to. */
export interface SessionSnapshot {
  id: string
  title: string
  summary: string
  lastUpdated: string
}

export type SyncState =
  'local_only' | 'pending_upload' | 'uploaded' | 'remote_only' | 'unavailable' | 'upload_failed'

export interface TaskSessionLink {
  taskId: string
  snapshotId: string
  syncState: SyncState
}

export interface PlannerTaskEvent {
  taskId: string
  at: string
  actor: string
  payloadSummary: string
}
