/*
 * Describes what a panel can show as a union told apart by its navigator: once that field is
 * checked, the compiler knows which filter, details or subpage the state has. Session filters and
 * sidebar panels are unions of the same sort, told apart by kind and type. The names of navigators
 * are derived from the union, so a new member also widens NavigatorType.
 */
import type { SettingsSubpage } from '@lumet/shared/config/menus/settings-pages'

/**
 * Without `as const` the type derived from this list would be plain string.
 */
export const SOURCE_TYPES = ['api', 'mcp', 'local'] as const
export const AUTOMATION_TYPES = ['scheduled', 'event', 'agentic'] as const

export type SourceType = (typeof SOURCE_TYPES)[number]
export type AutomationType = (typeof AUTOMATION_TYPES)[number]

/** The id `__all__` of a label or view stands for any of them. */
export type SessionFilter =
  | { kind: 'allSessions' | 'flagged' | 'archived' }
  | { kind: 'state'; stateId: string }
  | { kind: 'label'; labelId: string }
  | { kind: 'view'; viewId: string }
export type SourceFilter = { kind: 'type'; sourceType: SourceType }
export type AutomationFilter = { kind: 'type'; automationType: AutomationType }

/**
 * Here 'none' is a value of its own, apart from an undefined panel, which means that nothing was
 * said about the sidebar.
 */
export type RightSidebarPanel = { type: 'files'; path?: string } | { type: 'history' } | { type: 'none' }

/**
 * The literal given as Navigator is what tells the members of NavigationState apart, so no two may
 * share one.
 */
interface StateOf<Navigator extends string> {
  navigator: Navigator
  rightSidebar?: RightSidebarPanel
}

/** Without details the list stands alone, and the main panel says that nothing is chosen. */
export interface SessionsNavigationState extends StateOf<'sessions'> {
  filter: SessionFilter
  details: { type: 'session'; sessionId: string } | null
}
export interface SourcesNavigationState extends StateOf<'sources'> {
  /**
   * Optional, unlike the filter of sessions: without it no source type is singled out.
   */
  filter?: SourceFilter
  details: { type: 'source'; sourceSlug: string } | null
}
export interface SettingsNavigationState extends StateOf<'settings'> {
  /**
   * Takes the place of details: route building uses it as the id.
   */
  subpage: SettingsSubpage
}
export interface SkillsNavigationState extends StateOf<'skills'> {
  details: { type: 'skill'; skillSlug: string } | null
}
export interface SkillMarketplaceNavigationState extends StateOf<'skillMarketplace'> {
  details: { type: 'marketplaceSkill'; skillId: string } | null
}
export interface AutomationsNavigationState extends StateOf<'automations'> {
  filter?: AutomationFilter
  details: { type: 'automation'; automationId: string } | null
}
export type DataSourcesNavigationState = StateOf<'dataSources'>
export type DbaDiagnosticsNavigationState = StateOf<'dbaDiagnostics'>
export type OntologyNavigationState = StateOf<'ontology'>
export interface MonitoringNavigationState extends StateOf<'monitoring'> {
  /**
   * A string or null, not an object with a type as elsewhere. States parsed from a route have null
   * here.
   */
  details: string | null
}
export interface KnowledgeBaseNavigationState extends StateOf<'knowledgeBase'> {
  details: string | null
}

/** What a panel shows. That of the focused panel decides what the window's lists show. */
export type NavigationState =
  | SessionsNavigationState
  | SourcesNavigationState
  | SettingsNavigationState
  | SkillsNavigationState
  | SkillMarketplaceNavigationState
  | AutomationsNavigationState
  | DataSourcesNavigationState
  | DbaDiagnosticsNavigationState
  | OntologyNavigationState
  | MonitoringNavigationState
  | KnowledgeBaseNavigationState

export type NavigatorType = NavigationState['navigator']
/**
 * Picks the member by its literal: NavigationStateOf<'settings'> is SettingsNavigationState.
 */
export type NavigationStateOf<Navigator extends NavigatorType> = Extract<
  NavigationState,
  { navigator: Navigator }
>
