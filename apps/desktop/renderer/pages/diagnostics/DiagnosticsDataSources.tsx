import { DataSourcesListPanel } from '@/components/warehouse/DataSourcesListPanel'
import { useDataSources } from '@/hooks/use-data-sources'
import { routes } from '@/navigation/navigate'

/** The list beside the diagnostics, whose choice is the data source that is diagnosed. */
export function DiagnosticsDataSources() {
  return (
    <DataSourcesListPanel
      dataSources={useDataSources()}
      showAddButton={false}
      route={routes.view.dbaDiagnostics()}
    />
  )
}
