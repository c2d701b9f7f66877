/*
 * Lists the workspace's sources in a single group, narrowed to one type if the navigation state
 * carries a filter. Each row shows badges for its type and its connection and has a menu to send
 * or delete it. Selection and filter both come from navigation, so a press on a row only
 * navigates. The question before a deletion is rendered beside the list.
 */
import { useAtomValue, useSetAtom } from 'jotai'
import { Database } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { sourceSelection } from '@/atoms/entity-selection'
import { workspaceSettingsAtom } from '@/atoms/page-cells'
import { resourcesToSendAtom, workspacesAtom } from '@/atoms/window-state'
import { EmptyEntityList } from '@/components/entity-list/EmptyEntityList'
import { EntityListBadge } from '@/components/entity-list/EntityListBadge'
import { EntityPanel } from '@/components/entity-list/EntityPanel'
import { SourceAvatar } from '@/components/icons/SourceAvatar'
import { deriveConnectionStatus } from '@/lib/source-connection'
import { useNavigation } from '@/navigation/navigation-context'
import type { SourceType } from '@/navigation/navigation-types'
import { SOURCE_STATUS_BADGES, SOURCE_TYPE_BADGES } from './source-badges'
import { SourceMenu } from './SourceMenu'
import { useListedSources } from './use-listed-sources'
import { useSourceDeletion } from './use-source-deletion'

/**
 * Text keys for the title of an empty list that is filtered. The Record makes the compiler ask for
 * an entry when a source type is added.
 */
const FILTER_NAMES: Record<SourceType, string> = {
  api: 'sourcesList.filterApi',
  mcp: 'sourcesList.filterMcp',
  local: 'sourcesList.filterLocalFolder',
}

/** The workspace's sources, or those of one type. */
export function SourcesListPanel() {
  const { t } = useTranslation()
  const { navigationState: state, navigateToSource } = useNavigation()
  // In any other navigator both are undefined, so the list is unfiltered and its first source is
  // marked.
  const { filter, details } = state.navigator === 'sources' ? state : {}
  const type = filter?.sourceType
  const { askToDelete, question } = useSourceDeletion()
  // The current workspace is counted too, so a lone one offers no sending.
  const hasOtherWorkspaces = useAtomValue(workspacesAtom).length > 1
  // Undefined until there are settings, and handed on like that when the connection status is
  // derived.
  const localMcpEnabled = useAtomValue(workspaceSettingsAtom)?.localMcpEnabled
  // The same type also words the empty list: with "api" its title names that type and its add
  // button gets the context "add-source-api", without a type plain "add-source".
  const sources = useListedSources(type)
  const send = useSetAtom(resourcesToSendAtom)
  return (
    <>
      <EntityPanel
        label={t('sidebar.sources')}
        groups={[{ key: 'all', items: sources }]}
        getId={({ config }) => config.slug}
        selection={sourceSelection}
        selectedId={details?.sourceSlug ?? sources[0]?.config.slug ?? null}
        onItemClick={({ config }) => navigateToSource(config.slug)}
        emptyState={
          <EmptyEntityList
            icon={<Database />}
            title={
              type
                ? t('sourcesList.noSourcesOfType', { type: t(FILTER_NAMES[type]) })
                : t('sourcesList.noSourcesConfigured')
            }
            description={t('sourcesList.emptyDescription')}
            helpFeature="sources"
            addLabel={t('sidebarMenu.addSource')}
            addContext={type ? `add-source-${type}` : 'add-source'}
          />
        }
        mapItem={(source) => {
          // The rest keeps the name config, so the source's type is read as config.type and is not
          // confused with the type of the filter above.
          const { slug, name, tagline, provider, connectionError, ...config } = source.config
          const typeBadge = SOURCE_TYPE_BADGES[config.type]
          // A status without an entry in the table gives no badge, and the same goes for the type.
          // The connection error is shown only as this badge's tooltip, so without the badge it
          // does not appear in the row.
          const statusBadge = SOURCE_STATUS_BADGES[deriveConnectionStatus(source, localMcpEnabled)]
          // The line of text falls back to the provider when the tagline is missing or empty.
          // Sending passes a list of ids that here holds just this row's slug.
          return {
            icon: <SourceAvatar source={source} size="sm" />,
            title: name,
            badges: (
              <>
                {typeBadge && (
                  <EntityListBadge colorClass={typeBadge.colorClass}>{t(typeBadge.textKey)}</EntityListBadge>
                )}
                {statusBadge && (
                  <EntityListBadge colorClass={statusBadge.colorClass} tooltip={connectionError}>
                    {t(statusBadge.textKey)}
                  </EntityListBadge>
                )}
                <span className="truncate text-xs text-muted-foreground">{tagline || provider}</span>
              </>
            ),
            menuContent: (
              <SourceMenu
                source={source}
                onSend={
                  hasOtherWorkspaces ? () => send({ kind: 'source', ids: [slug], label: name }) : undefined
                }
                onDelete={() => askToDelete(source)}
              />
            ),
          }
        }}
      />
      {question}
    </>
  )
}
