/*
 * Picks the source to show and lays out how it is connected, which tools and permissions it has,
 * and its guide. SourcesPage settles on a slug, and SourceInfoPage loads that source and passes it
 * on to the hooks and sections that depend on it. The type of the source, 'mcp', 'api' or 'local',
 * decides which sections appear, how they are worded and which address is shown.
 */
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { useAtomValue } from 'jotai'
import { CircleAlert } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { sourceSelection } from '@/atoms/entity-selection'
import { workspaceSettingsAtom } from '@/atoms/page-cells'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import type { EditContextKey } from '@/components/edit-popover/edit-configs'
import { SectionEdit } from '@/components/edit-popover/SectionEdit'
import { revealPath } from '@/operations/reveal-path'
import { ResourceMultiSelectPanel } from '@/components/entity-list/ResourceMultiSelectPanel'
import { SourceAvatar } from '@/components/icons/SourceAvatar'
import { Info_Alert } from '@/components/info/Info_Alert'
import { Info_Markdown } from '@/components/info/Info_Markdown'
import { Info_Page } from '@/components/info/Info_Page'
import { Info_Section } from '@/components/info/Info_Section'
import { Info_Table } from '@/components/info/Info_Table'
import { PermissionsDataTable } from '@/components/info/PermissionsDataTable'
import { ToolsDataTable } from '@/components/info/ToolsDataTable'
import { listPermissions } from '@/components/sources/permission-rows'
import { SourceMenu } from '@/components/sources/SourceMenu'
import { useListedSources } from '@/components/sources/use-listed-sources'
import { useSourceDeletion } from '@/components/sources/use-source-deletion'
import { useSourceDetail } from '@/components/sources/use-source-detail'
import { useSourceTools } from '@/components/sources/use-source-tools'
import { useAgo } from '@/hooks/use-ago'
import { deriveConnectionStatus } from '@/lib/source-connection'
import { useNavigation } from '@/navigation/navigation-context'
import type { SourcesNavigationState } from '@/navigation/navigation-types'
import { openOutside } from '@/operations/open-url'

/**
 * Several selected sources come before a single one. Otherwise the slug of the route counts, then
 * the first source of the list, which is narrowed to the type that the route filters by.
 */
export function SourcesPage({ state: { details, filter } }: { state: SourcesNavigationState }) {
  const { t } = useTranslation()
  const workspaceId = useAtomValue(windowWorkspaceIdAtom) ?? ''
  const isMultiSelectActive = sourceSelection.useIsMultiSelectActive()
  // The list may come after the page.
  const [first] = useListedSources(filter?.sourceType)
  // It has to come after the hooks above, which must run on each render.
  if (isMultiSelectActive) return <ResourceMultiSelectPanel kind="source" selection={sourceSelection} />
  // The slug from the route is taken as it is, even if the filtered list doesn't hold it;
  // SourceInfoPage then shows what comes of loading it.
  const slug = details?.sourceSlug ?? first?.config.slug
  if (!slug) return <Info_Page empty={t('sourcesList.noSourcesConfigured')}>{null}</Info_Page>
  return <SourceInfoPage workspaceId={workspaceId} sourceSlug={slug} />
}

/**
 * The slug is looked up within the workspace, so neither part is enough alone.
 */
export interface SourceInfoPageProps {
  workspaceId: string
  sourceSlug: string
}

/** How a source is reached, what it offers, and what agents may do with it. */
export function SourceInfoPage({ workspaceId, sourceSlug }: SourceInfoPageProps) {
  const { t } = useTranslation()
  const { source, permissions, error } = useSourceDetail(workspaceId, sourceSlug)
  // The source is undefined until its details have come, and the hook is called with that too,
  // because it can't be skipped on the first render.
  const tools = useSourceTools(workspaceId, source)
  const localMcpEnabled = useAtomValue(workspaceSettingsAtom)?.localMcpEnabled
  const { navigateToSource } = useNavigation()
  // The callback goes to the sources without naming one, so SourcesPage falls back to the first of
  // the list.
  const { askToDelete, question } = useSourceDeletion(() => navigateToSource())
  // Built before the check for a source because both results use it. Until the source is there,
  // the slug stands as title and there is no menu.
  const header = (
    <Info_Page.Header
      title={source?.config.name ?? sourceSlug}
      titleMenu={source && <SourceMenu source={source} onDelete={() => askToDelete(source)} />}
    />
  )
  // Neither source nor error means that it is still loading; an error ends that state and is shown
  // in its place.
  if (!source) {
    return (
      <Info_Page loading={!error} error={error}>
        {header}
      </Info_Page>
    )
  }

  const { config, folderPath, guide } = source
  const isMcp = config.type === 'mcp'
  // The type goes along with the permissions to make the rows. No rows means that the whole
  // section is left out further down.
  const rules = listPermissions(permissions, config.type)
  // Without a folder there is nothing to edit, and the falsy value leaves the section without a
  // button.
  const edit = (context: EditContextKey) =>
    folderPath && <SectionEdit context={context} folder={folderPath} />
  // The wording follows the type: tool patterns for 'mcp', endpoints for 'api', general access
  // rules for the rest. The type column is hidden for 'mcp'.
  const permissionsSection = rules.length > 0 && (
    <Info_Section
      title={t('settings.permissions.title')}
      description={t(
        isMcp
          ? 'sourceInfo.toolPatternsAllowed'
          : config.type === 'api'
            ? 'sourceInfo.apiEndpointsAllowed'
            : 'sourceInfo.accessRules',
      )}
      actions={edit('source-permissions')}
    >
      <PermissionsDataTable data={rules} hideTypeColumn={isMcp} fullscreen />
    </Info_Section>
  )
  // The alert depends on the workspace setting as well as on the source, so it can appear without
  // a change to the source itself. Tools are listed for 'mcp' alone, and the guide when it has
  // text.
  return (
    <Info_Page>
      {header}
      <Info_Page.Content>
        <Info_Page.Hero
          avatar={<SourceAvatar source={source} fluid />}
          title={config.name}
          tagline={config.tagline}
        />
        {deriveConnectionStatus(source, localMcpEnabled) === 'local_disabled' && (
          <Info_Alert icon={<CircleAlert />}>
            <Info_Alert.Title>{t('sourceInfo.sourceDisabled')}</Info_Alert.Title>
            <Info_Alert.Description>{t('sourceInfo.localMcpDisabled')}</Info_Alert.Description>
          </Info_Alert>
        )}
        <Info_Section
          title={t('sourceInfo.connection')}
          description={t(getConnectionKey(source))}
          actions={edit('source-config')}
        >
          <ConnectionTable source={source} />
        </Info_Section>
        {isMcp && (
          <Info_Section
            title={t('sourceInfo.tools')}
            description={t('sourceInfo.toolsDesc')}
            actions={edit('source-tool-permissions')}
          >
            <ToolsDataTable {...tools} />
          </Info_Section>
        )}
        {permissionsSection}
        {guide?.raw && (
          <Info_Section
            title={t('sourceInfo.documentation')}
            description={t('sourceInfo.documentationDesc')}
            actions={edit('source-guide')}
          >
            <Info_Markdown maxHeight={540} fullscreen>
              {guide.raw}
            </Info_Markdown>
          </Info_Section>
        )}
      </Info_Page.Content>
      {question}
    </Info_Page>
  )
}

/**
 * The error of the last connection stands in the footer, below the rows, and there is no footer
 * without one.
 */
function ConnectionTable({ source: { config } }: { source: LoadedSource }) {
  const { t } = useTranslation()
  const ago = useAgo(config.lastTestedAt)
  // Each type keeps its address in another field, and the type picks one from the object. An 'mcp'
  // source without a url gives undefined, and then the address row is left out.
  const address = { mcp: config.mcp?.url, api: config.api?.baseUrl, local: config.local?.path }[config.type]
  return (
    <Info_Table
      footer={
        config.connectionError && (
          <p className="flex gap-2 border-t border-border/60 bg-destructive/5 px-4 py-2.5 text-sm wrap-anywhere text-destructive-text">
            <CircleAlert className="mt-0.5 size-4 shrink-0" /> {config.connectionError}
          </p>
        )
      }
    >
      <Info_Table.Row label={t('common.type')} value={config.type.toUpperCase()} />
      {address && (
        <Info_Table.Row label={t('common.url')}>
          <button
            type="button"
            className="rounded-sm text-left wrap-anywhere hover:underline"
            onClick={() => openAddress(address)}
          >
            {address}
          </button>
        </Info_Table.Row>
      )}
      <Info_Table.Row label={t('sourceInfo.lastTested')} value={ago} />
    </Info_Table>
  )
}

function openAddress(address: string): void {
  if (/^https?:\/\//i.test(address)) openOutside(address)
  else void revealPath(address)
}

/**
 * Gives a translation key, not a text. For 'mcp' the transport decides: 'stdio' is described as a
 * local command, and any other transport, or none, as a server address.
 */
function getConnectionKey({ config }: LoadedSource): string {
  switch (config.type) {
    case 'mcp':
      return config.mcp?.transport === 'stdio' ? 'sourceInfo.localCommand' : 'sourceInfo.serverUrl'
    case 'api':
      return 'sourceInfo.baseUrl'
    case 'local':
      return 'sourceInfo.filesystemPath'
    // Keeps the return type a string for a type that has no case above.
    default:
      return 'sourceInfo.connectionDetails'
  }
}
