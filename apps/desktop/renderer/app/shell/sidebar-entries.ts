/*
 * Defines the fixed entries of the sidebar with their icons, title keys and routes, and drops
 * those that aren't offered. The list is built once, as the module loads, so window.desktopApi
 * must exist by then, and a view offered later appears only after a reload.
 */
import {
  Activity,
  BookOpen,
  CalendarClock,
  Database,
  MessagesSquare,
  Plug,
  Settings,
  Stethoscope,
  Store,
  Waypoints,
  Zap,
  type LucideIcon,
} from 'lucide-react'
import type { ViewRoute } from '@/navigation/compound-route'
import type { NavigatorType } from '@/navigation/navigation-types'
import { routes } from '@/navigation/routes'

export interface SidebarEntry {
  id: `nav:${string}`
  navigator: NavigatorType
  /**
   * Stays a key until it is drawn: the list is built once, while the language can change.
   */
  titleKey: string
  icon: LucideIcon
  route: ViewRoute
}

const entry = (
  name: string,
  navigator: NavigatorType,
  titleKey: string,
  icon: LucideIcon,
  route: ViewRoute,
): SidebarEntry => ({ id: `nav:${name}`, navigator, titleKey, icon, route })

const { view } = routes
/**
 * The filter below keeps this order. An entry's name is the same as its navigator, except for
 * allSessions, whose navigator is sessions. A view that is hidden by default needs its navigator
 * in isHidden as well, or it is shown without asking the desktop API.
 */
const ENTRIES = [
  entry('allSessions', 'sessions', 'sidebar.allSessions', MessagesSquare, view.allSessions()),
  entry('skills', 'skills', 'sidebar.allSkills', Zap, view.skills()),
  entry('skillMarketplace', 'skillMarketplace', 'sidebar.skillMarketplace', Store, view.skillMarketplace()),
  entry('sources', 'sources', 'sidebar.sources', Plug, view.sources()),
  entry('automations', 'automations', 'sidebar.allAutomations', CalendarClock, view.automations()),
  entry('dbaDiagnostics', 'dbaDiagnostics', 'sidebar.dbaDiagnostics', Stethoscope, view.dbaDiagnostics()),
  entry('monitoring', 'monitoring', 'sidebar.monitoring', Activity, view.monitoring()),
  entry('ontology', 'ontology', 'sidebar.ontology', Waypoints, view.ontology()),
  entry('knowledgeBase', 'knowledgeBase', 'sidebar.knowledgeBase', BookOpen, view.knowledgeBase()),
  entry('dataSources', 'dataSources', 'sidebar.dataSources', Database, view.dataSources()),
  entry('settings', 'settings', 'sidebar.settings', Settings, view.settings()),
]

/** By default. */
const isHidden = (navigator: NavigatorType) => navigator === 'automations' || navigator === 'skillMarketplace'

/** In the order in which they stand. */
export const SIDEBAR_ENTRIES = ENTRIES.filter(
  ({ navigator }) => !isHidden(navigator) || window.desktopApi.isViewOffered(navigator),
)
