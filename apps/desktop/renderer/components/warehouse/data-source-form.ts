import { toHalfWidth } from '@lumet/core/half-width'
import { trimPasted } from '@lumet/core/trim-pasted'
import type {
  TavrelDataSourceConfig,
  TavrelDataSourceRecord,
} from '@lumet/shared/warehouse/data-source-types'

export interface DataSourceFormData {
  name: string
  host: string
  port: string
  user: string
  /** Only what was typed; a stored one never comes to a page. */
  password: string
  database: string
}

const DEFAULT_PORT = 5432

export const EMPTY_FORM: DataSourceFormData = {
  name: '',
  host: '',
  port: String(DEFAULT_PORT),
  user: '',
  password: '',
  database: '',
}

export function toForm({ name, host, port, user, database }: TavrelDataSourceRecord): DataSourceFormData {
  return { name, host: toHalfWidth(host), port: String(port), user, password: '', database }
}

export function readPort(text: string): number {
  return Number.parseInt(toHalfWidth(text), 10) || DEFAULT_PORT
}

/** Blanks around a pasted text are no part of any name; a password may hold them. */
export function toConfig({ port, password, ...texts }: DataSourceFormData): TavrelDataSourceConfig {
  const [name, host, user, database] = [texts.name, texts.host, texts.user, texts.database].map(
    trimPasted,
  ) as [string, string, string, string]
  return { name, host: toHalfWidth(host), port: readPort(port), user, password, database, enableWrite: false }
}
