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

/** After which change of the data sources they were loaded: until the next one, showing the list again asks nobody. */
export const cloudInstancesLoadedAtom = atom<number | undefined>(undefined)

export const selectedMonitoringInstanceAtom = atom<CloudInstance | null>(null)
