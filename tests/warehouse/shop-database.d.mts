import type { PGlite } from '@electric-sql/pglite'

export function startShopDatabase(options?: { port?: number; graph?: boolean }): Promise<{
  db: PGlite
  port: number
  close(): Promise<void>
}>
