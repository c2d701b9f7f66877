/** What happens to a resource that the workspace has already: it stays, or it is replaced. */
export type ResourceImportMode = 'skip' | 'overwrite'

export interface ImportBucketResult {
  imported: string[]
  skipped: string[]
  failed: { id: string; error: string }[]
  warnings: string[]
}

export const emptyBucketResult = (): ImportBucketResult => ({
  imported: [],
  skipped: [],
  failed: [],
  warnings: [],
})
