import { useAtomValue } from 'jotai'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { DataSourcesListPanel } from '@/components/warehouse/DataSourcesListPanel'
import { useBoundDataSource } from '@/hooks/use-bound-data-source'
import { useDataSources } from '@/hooks/use-data-sources'
import { routes } from '@/navigation/navigate'

/** The list beside the semantic layer, whose choice is the data source that the page works on. */
export function OntologyDataSources() {
  const bound = useBoundDataSource(useAtomValue(windowWorkspaceIdAtom) ?? '')
  return (
    <DataSourcesListPanel
      dataSources={useDataSources()}
      showAddButton={false}
      route={routes.view.ontology()}
      currentId={bound?.id ?? null}
    />
  )
}
