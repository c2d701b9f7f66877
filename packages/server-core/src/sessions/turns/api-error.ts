import { isRecord } from '@lumet/core/is-record'
import { debug } from '@lumet/core/scoped-logger'
import { readJsonFileSync } from '@lumet/shared/utils/json-files'
import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
const MAX_AGE_MS = 5 * 60 * 1000

/** Written into a session's folder by whatever watches the model's traffic. */
export interface ApiError {
  timestamp: number
  status: number
  message: string
}

/** Each error is read once. One that is too old says nothing about the turn that just ended. */
export function getLastApiError(sessionFolder: string): ApiError | null {
  const path = join(sessionFolder, 'api-error.json')
  if (!existsSync(path)) return null
  try {
    const error = readJsonFileSync(path)
    rmSync(path, { force: true })
    if (!isRecord(error) || typeof error.timestamp !== 'number') return null
    return Date.now() - error.timestamp < MAX_AGE_MS ? (error as unknown as ApiError) : null
  } catch (error) {
    debug('Failed to read the last API error:', path, error)
    return null
  }
}
