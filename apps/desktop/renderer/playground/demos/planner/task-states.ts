/*
 * Two lookup tables give the label, icon and text colour of a task state or a sync state. Both are
 * a Record over their union of states, so a state added to the union fails to compile until it
 * gets an entry here.
 */
import {
  Circle,
  CircleCheck,
  CloudAlert,
  CloudCheck,
  CloudOff,
  CloudUpload,
  type LucideIcon,
} from 'lucide-react'
import type { SyncState, TaskState } from './plan-types'

interface Look {
  label: string
  icon: LucideIcon
  /** Of its text. */
  tone: string
}

export const TASK_STATES: Record<TaskState, Look> = {
  todo: { label: 'Todo', icon: Circle, tone: 'text-foreground/45' },
  in_progress: { label: 'In Progress', icon: Circle, tone: 'text-info' },
  done: { label: 'Done', icon: CircleCheck, tone: 'text-success' },
  cancelled: { label: 'Cancelled', icon: Circle, tone: 'text-destructive/70' },
}

/** With the tint behind a badge. */
export const SYNC_STATES: Record<SyncState, Look & { tint: string }> = {
  local_only: {
    label: 'Local only',
    icon: CloudOff,
    tone: 'text-muted-foreground',
    tint: 'bg-foreground/7',
  },
  pending_upload: {
    label: 'Pending upload',
    icon: CloudUpload,
    tone: 'text-info-text',
    tint: 'bg-info/12',
  },
  uploaded: { label: 'Uploaded', icon: CloudCheck, tone: 'text-success-text', tint: 'bg-success/12' },
  remote_only: { label: 'Remote only', icon: CloudCheck, tone: 'text-accent-text', tint: 'bg-accent/12' },
  unavailable: {
    label: 'Unavailable',
    icon: CloudAlert,
    tone: 'text-warning-text',
    tint: 'bg-warning/12',
  },
  upload_failed: {
    label: 'Upload failed',
    icon: CloudAlert,
    tone: 'text-destructive-text',
    tint: 'bg-destructive/12',
  },
}
