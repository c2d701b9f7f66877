import type { InvalidToolProperty } from './tool-schema-check'

export interface McpValidationResult {
  success: boolean
  error?: string
  errorType?: 'failed' | 'needs-auth' | 'pending' | 'invalid-schema' | 'unknown'
  invalidProperties?: InvalidToolProperty[]
  /** Their names. */
  tools?: string[]
  /** Of a program: its command and its arguments. */
  serverInfo?: { name: string; version: string }
}
