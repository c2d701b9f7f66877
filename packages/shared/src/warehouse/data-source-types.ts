/** A stored data source; its password lies in the credential store. */
export interface TavrelDataSourceRecord {
  id: string
  name: string
  host: string
  port: number
  user: string
  /** The one used when a call names none. */
  database: string
  enableWrite: boolean
  accessKeyId?: string
  regionId?: string
  /** The name under which its server's semantic models are kept. */
  modelFolder: string
  createdAt: number
  updatedAt: number
  /** When it was last changed to lead elsewhere: what was asked before may come from another database. */
  movedAt?: number
  /** Where it led before, the oldest first: that is where earlier answers have their figures from. */
  formerPlaces?: FormerPlace[]
}

export interface FormerPlace extends Pick<
  TavrelDataSourceRecord,
  'name' | 'host' | 'port' | 'user' | 'database'
> {
  until: number
}

/** What a data source is created, changed and tested with. */
export interface TavrelDataSourceConfig {
  name: string
  host: string
  port: number
  user: string
  password?: string
  database: string
  enableWrite?: boolean
  accessKeyId?: string
  accessKeySecret?: string
  regionId?: string
}

/** The outcome of a warehouse tool's call. */
export type TavrelToolResult = { success: true; result: unknown } | { success: false; error: string }

/** The outcome of a knowledge-base tool's call. */
export type KbToolResult = { success: true; data: unknown } | { success: false; error: string }

export interface TavrelConnectionTestResult {
  success: boolean
  error?: string
  /** Missing when the list could not be read. */
  accessibleDatabases?: string[]
}

/** The cloud access key as pages see it. */
export interface CloudAccessKey {
  accessKeyId: string
  regionId: string
  hasAccessKeySecret: boolean
}
