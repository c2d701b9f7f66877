import type { AutomationMatcher } from '../automations/automations-schema'
import type { FolderSourceConfig } from '../sources/source-types'
import type { BundleFile } from '../utils/bundle-file'

export interface SourceEntry {
  slug: string
  config: FolderSourceConfig
  /** All but the configuration. */
  files: BundleFile[]
}

export interface SkillEntry {
  slug: string
  files: BundleFile[]
}

export interface AutomationEntry {
  id: string
  name?: string
  event: string
  matcher: AutomationMatcher
}

/** Sources, skills and automations of one workspace on their way to another. Holds no secrets. */
export interface ResourceBundle {
  version: 1
  exportedAt: number
  /** Its name. */
  sourceWorkspace?: string
  resources: { sources?: SourceEntry[]; skills?: SkillEntry[]; automations?: AutomationEntry[] }
}

export type Selection = 'all' | string[]

/** A kind that is left out doesn't stand in the bundle. */
export interface ExportResourcesOptions {
  sources?: Selection
  skills?: Selection
  /** Ids or names. */
  automations?: Selection | true
}

export interface ExportResult {
  bundle: ResourceBundle
  /** What was left out, and why. */
  warnings: string[]
}

/** What happens to a resource that the workspace has already: it stays, or it is replaced. */
export type ResourceImportMode = 'skip' | 'overwrite'

export interface ImportBucketResult {
  imported: string[]
  skipped: string[]
  failed: { id: string; error: string }[]
  warnings: string[]
}

export type ResourceImportResult = Record<'sources' | 'skills' | 'automations', ImportBucketResult>
