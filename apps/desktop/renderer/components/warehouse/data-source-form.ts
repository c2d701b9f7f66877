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
  return { name, host, port: String(port), user, password: '', database }
}

export function readPort(text: string): number {
  return Number.parseInt(text, 10) || DEFAULT_PORT
}

export function toConfig({
  name,
  host,
  port,
  user,
  password,
  database,
}: DataSourceFormData): TavrelDataSourceConfig {
  return { name, host, port: readPort(port), user, password, database, enableWrite: false }
}
