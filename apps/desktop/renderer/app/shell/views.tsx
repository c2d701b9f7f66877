import { lazy, type ComponentType } from 'react'
import { AutomationsListPanel } from '@/components/automations/AutomationsListPanel'
import {
  AddAutomationButton,
  AddSkillButton,
  AddSourceButton,
} from '@/components/entity-list/AddEntityButton'
import { KnowledgeBaseListPanel } from '@/components/knowledge/KnowledgeBaseListPanel'
import { InstanceListPanel } from '@/components/monitoring/InstanceListPanel'
import { SessionList } from '@/components/session-list/SessionList'
import { SessionListActions } from '@/components/session-list/SessionListActions'
import { SkillMarketplacePanel } from '@/components/skills/SkillMarketplacePanel'
import { SkillMarketRefresh } from '@/components/skills/SkillMarketRefresh'
import { SkillsListPanel } from '@/components/skills/SkillsListPanel'
import { SourcesListPanel } from '@/components/sources/SourcesListPanel'
import { DataSourcesList } from '@/components/warehouse/DataSourcesList'
import type { NavigationStateOf, NavigatorType } from '@/navigation/navigation-types'
import { AutomationsPage } from '@/pages/AutomationInfoPage'
import { DataSourceDetailPage } from '@/pages/DataSourceDetailPage'
import { DiagnosticsDataSources } from '@/pages/diagnostics/DiagnosticsDataSources'
import { KnowledgeBasePage } from '@/pages/KnowledgeBasePage'
import { OntologyDataSources } from '@/pages/ontology/OntologyDataSources'
import { SessionsPage } from '@/pages/SessionsPage'
import { SkillsPage } from '@/pages/SkillInfoPage'
import { SkillMarketplaceDetailPanel } from '@/pages/SkillMarketplaceDetailPanel'
import { SourcesPage } from '@/pages/SourceInfoPage'
import { SettingsNavigator } from '@/pages/settings/SettingsNavigator'
import { SettingsPage } from '@/pages/settings/SettingsPage'

// With all that it takes to draw graphs and charts, they would hold up the window's first picture.
const DbaDiagnosticsPage = lazy(async () => ({
  default: (await import('@/pages/DbaDiagnosticsPage')).DbaDiagnosticsPage,
}))
const MonitoringPage = lazy(async () => ({
  default: (await import('@/pages/MonitoringPage')).MonitoringPage,
}))
const OntologyPage = lazy(async () => ({ default: (await import('@/pages/OntologyPage')).OntologyPage }))

export interface View<Navigator extends NavigatorType> {
  /** Fills a panel. It draws its own `PanelHeader`. */
  Content: ComponentType<{ state: NavigationStateOf<Navigator> }>
  /** The column beside the content. Its header, with the title, is drawn by the shell. */
  List?: ComponentType
  /** Buttons at the right end of that header. */
  ListActions?: ComponentType
}

/** Every view of the window, by the name of its navigator. The sidebar offers those that stand here. */
export const VIEWS: { [Navigator in NavigatorType]: View<Navigator> } = {
  automations: { Content: AutomationsPage, List: AutomationsListPanel, ListActions: AddAutomationButton },
  dataSources: { Content: DataSourceDetailPage, List: DataSourcesList },
  dbaDiagnostics: { Content: DbaDiagnosticsPage, List: DiagnosticsDataSources },
  knowledgeBase: { Content: KnowledgeBasePage, List: KnowledgeBaseListPanel },
  monitoring: { Content: MonitoringPage, List: InstanceListPanel },
  ontology: { Content: OntologyPage, List: OntologyDataSources },
  sessions: { Content: SessionsPage, List: SessionList, ListActions: SessionListActions },
  settings: { Content: SettingsPage, List: SettingsNavigator },
  skillMarketplace: {
    Content: SkillMarketplaceDetailPanel,
    List: SkillMarketplacePanel,
    ListActions: SkillMarketRefresh,
  },
  skills: { Content: SkillsPage, List: SkillsListPanel, ListActions: AddSkillButton },
  sources: { Content: SourcesPage, List: SourcesListPanel, ListActions: AddSourceButton },
}
