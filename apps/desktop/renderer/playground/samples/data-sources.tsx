/*
 * Shows the list of data sources beside the detail page, both fed by stubbed desktop calls. The
 * records come through the same hook as a caller in the app would use, and the hook's result goes
 * to the list; the detail page gets no props here.
 */
import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { DataSourcesListPanel } from '@/components/warehouse/DataSourcesListPanel'
import { useDataSources } from '@/hooks/use-data-sources'
import { DataSourceDetailPage } from '@/pages/DataSourceDetailPage'

/**
 * The sources differ in id, name and host; the rest is shared, including the port 5432 and
 * disabled writing.
 */
const record = (id: string, name: string, host: string): TavrelDataSourceRecord => ({
  id,
  name,
  host,
  port: 5432,
  user: 'analyst',
  database: 'sales',
  enableWrite: false,
  modelFolder: 'shop',
  createdAt: 0,
  updatedAt: 0,
})
const RECORDS = [
  record('a', 'Production', 'warehouse-eu-west-1-production.tavrel.example'),
  record('b', 'Staging with quite a long name that has to be cut', 'localhost'),
]
// Installed at module load, so the stubs are there before the hook or the page can call them.
Object.assign(window.desktopApi, {
  getTavrelDataSources: () => Promise.resolve(RECORDS),
  getCloudCredentials: () => Promise.resolve({ accessKeyId: 'AK1', regionId: '', hasAccessKeySecret: true }),
  // The answer depends on the text of the query alone. If it mentions pg_tables, it is a list of
  // three tables in two schemas; otherwise it is the columns id and note, whichever table was
  // asked for. The rows come as a JSON string, so the caller has to parse them.
  executeTavrelSqlByDataSource: (_id: string, sql: string) =>
    Promise.resolve({
      success: true,
      result: sql.includes('pg_tables')
        ? '[{"schemaname":"public","tablename":"orders"},{"schemaname":"public","tablename":"products"},{"schemaname":"sales","tablename":"days"}]'
        : '[{"column_name":"id","data_type":"integer","is_nullable":"NO"},{"column_name":"note","data_type":"text","is_nullable":"YES"}]',
    }),
  testTavrelDataSource: () =>
    Promise.resolve({ success: true, accessibleDatabases: ['postgres', 'sales', 'template1'] }),
})

export default function DataSources() {
  const records = useDataSources()
  return (
    <div className="flex h-screen bg-background">
      <div className="w-72 shrink-0 bg-navigator pt-3">
        <DataSourcesListPanel dataSources={records} />
      </div>
      <div className="min-w-0 flex-1">
        <DataSourceDetailPage />
      </div>
    </div>
  )
}
