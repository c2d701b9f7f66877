import { atom } from 'jotai'

/** A warehouse in the cloud, as the cloud describes it. */
export interface CloudInstance {
  DBInstanceId: string
  DBInstanceDescription?: string
  DBInstanceStatus?: string
  DBInstanceMode?: string
  RegionId?: string
  EngineVersion?: string
}

export const cloudInstancesAtom = atom<CloudInstance[]>([])

/** When they were loaded, and after which change of the data sources: until the next one, showing the list soon again asks nobody. */
export const cloudInstancesLoadedAtom = atom<{ after: number; at: number } | undefined>(undefined)

export const selectedMonitoringInstanceAtom = atom<CloudInstance | null>(null)
