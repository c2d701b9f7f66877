/*
 * Makes new lists at each call, because callers fill them in place.
 */
import type { ImportBucketResult } from './resource-types'
export const emptyBucketResult = (): ImportBucketResult => ({
  imported: [],
  skipped: [],
  failed: [],
  warnings: [],
})
