import { useDataSources } from '@/hooks/use-data-sources'
import { DataSourcesListPanel } from './DataSourcesListPanel'

/** The list beside the page of a data source. */
export function DataSourcesList() {
  return <DataSourcesListPanel dataSources={useDataSources()} />
}
