/*
 * Shows the semantic layer of one database, under a header that picks the database and reloads the
 * data. The workspace leads to its bound data source, the source to its databases, and the
 * selected database goes on to DatabaseOntology. A change of source is first asked for and then
 * confirmed or cancelled in a dialog, while the choice of a database takes effect at once.
 */
import { useTranslation } from 'react-i18next'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { useAtom, useAtomValue } from 'jotai'
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { chosenDatabasesAtomFamily } from '@/atoms/data-sources'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { HeaderMenu } from '@/components/ui/HeaderMenu'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { TitleDetail } from '@/components/ui/TitleDetail'
import { DatabaseSelect } from '@/components/warehouse/DatabaseSelect'
import { SwitchDataSourceDialog } from '@/components/warehouse/SwitchDataSourceDialog'
import { useBoundDataSource } from '@/hooks/use-bound-data-source'
import { useDataSources } from '@/hooks/use-data-sources'
import { useDatabases } from '@/hooks/use-databases'
import { clearName } from '@lumet/shared/warehouse/short-place'
import { DatabaseOntology } from './ontology/DatabaseOntology'
import { useChosenDataSource } from './ontology/use-chosen-data-source'

/** The semantic layer of a warehouse database: a way to it in five steps, and then what it holds. */
export function OntologyPage() {
  const { t } = useTranslation()
  // Without a workspace the id is an empty string, so the hooks below get a string on each render.
  const workspaceId = useAtomValue(windowWorkspaceIdAtom) ?? ''
  const source = useBoundDataSource(workspaceId)
  const choice = useChosenDataSource(workspaceId, source?.id)
  const sources = useDataSources() ?? []
  // No match leaves this undefined, and the dialog then gets no name.
  const chosen = sources.find(({ id }) => id === choice.askedFor)
  // The number itself means nothing. A rise from 0 to 1 is what tells both the list of databases
  // and the ontology to load again.
  const [refresh, setRefresh] = useState(0)
  const [chosenDatabases, setChosenDatabases] = useAtom(chosenDatabasesAtomFamily('ontology'))
  const databases = useDatabases(source, refresh, source ? chosenDatabases.get(source.id) : undefined)
  const { selected } = databases
  // The map is copied because the atom compares by reference, and a changed old map would not
  // render anew. Choices for other sources stay in the copy. Without a source nothing is stored.
  const select = (name: string) =>
    source && setChosenDatabases((chosen) => new Map(chosen).set(source.id, name))
  // The key of DatabaseOntology joins workspace, source, model folder and database, so a change to
  // one of them mounts it afresh with empty state. A refresh is a plain prop and keeps what is
  // mounted.
  return (
    <div className="flex h-full flex-col">
      <PanelHeader
        title={t('ontology.title')}
        badge={source && <TitleDetail>{clearName(source, sources)}</TitleDetail>}
        actions={
          <>
            {databases.isLoading && (
              <span lang="zh-CN" className="text-xs text-muted-foreground">
                加载数据库...
              </span>
            )}
            {databases.names.length > 0 && <DatabaseSelect {...databases} select={select} />}
            <IconButton
              icon={RefreshCw}
              label={t('common.refresh')}
              onClick={() => setRefresh((count) => count + 1)}
            />
            <HeaderMenu route="ontology" />
          </>
        }
      />
      {choice.error && (
        <p role="alert" className="px-4 pb-2 text-sm text-destructive-text">
          {choice.error}
        </p>
      )}
      <SwitchDataSourceDialog
        name={chosen && clearName(chosen, sources)}
        onConfirm={choice.confirm}
        onClose={choice.cancel}
      />
      {source !== undefined && (
        <DatabaseOntology
          key={JSON.stringify([workspaceId, source?.id, source?.modelFolder, selected])}
          workspaceId={workspaceId}
          source={source}
          database={selected}
          refresh={refresh}
        />
      )}
    </div>
  )
}
