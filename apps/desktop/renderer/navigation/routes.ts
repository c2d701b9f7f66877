/*
 * Makes the texts that send the window somewhere or ask for an action. Actions are put together
 * here as strings, while views with a filter or an item go through buildCompoundRoute, so that
 * their form agrees with what the compound parser reads. The small builders at the top fill in
 * filter and item, and the entries of routes.view mostly just fix the kind.
 */
import type { ContentBadge } from '@lumet/core/text-elements'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { SettingsSubpage } from '@lumet/shared/config/menus/settings-pages'
import { buildCompoundRoute, type ViewRoute } from './compound-route'
import type { AutomationType, SessionFilter, SourceType } from './navigation-types'

/** Asks for something to be done; it is never kept. */
export type ActionRoute = `action/${string}`
/** Where the window can be sent. Make them with `routes`, and go there with `navigate`. */
export type Route = ActionRoute | ViewRoute

export interface NewSessionParams {
  input?: string
  name?: string
  /** Sends the input at once. */
  send?: boolean
  /** The id of a status. */
  status?: string
  label?: string
  workdir?: string
  /** One of the connection's models, or "fast" or "default". */
  model?: string
  systemPrompt?: string
  /** Parts of the input that are shown as one. */
  badges?: ContentBadge[]
}

const sessions = (sessionFilter: SessionFilter, id?: string) =>
  buildCompoundRoute({ navigator: 'sessions', sessionFilter, details: item('session', id) })

/**
 * Without a type there is no filter and the route covers all sources. Type "api" with slug
 * "github" gives "sources/api/source/github".
 */
const sources = ({ sourceSlug, type }: { sourceSlug?: string; type?: SourceType } = {}) =>
  buildCompoundRoute({
    navigator: 'sources',
    sourceFilter: type && { kind: 'type', sourceType: type },
    details: item('source', sourceSlug),
  })

const automations = ({ automationId, type }: { automationId?: string; type?: AutomationType } = {}) =>
  buildCompoundRoute({
    navigator: 'automations',
    automationFilter: type && { kind: 'type', automationType: type },
    details: item('automation', automationId),
  })

/**
 * A missing or empty id gives null, and so the route of the bare list. The builders above may use
 * this constant because they are called only after the module has loaded.
 */
const item = (type: string, id?: string) => (id ? { type, id } : null)

/**
 * Ids in action routes are put into the path as they are, so they must be free of "/" and "?", on
 * which parseRoute splits.
 */
export const routes = {
  action: {
    newSession: (params?: NewSessionParams): ActionRoute => `action/new-session${toQueryString(params)}`,
    // Free text has to be encoded, or a name such as "a&b" would end at the "&" when the query is
    // read.
    renameSession: (sessionId: string, name: string): ActionRoute =>
      `action/rename-session/${sessionId}?name=${encodeURIComponent(name)}`,
    deleteSession: (sessionId: string): ActionRoute => `action/delete-session/${sessionId}`,
    flagSession: (sessionId: string): ActionRoute => `action/flag-session/${sessionId}`,
    unflagSession: (sessionId: string): ActionRoute => `action/unflag-session/${sessionId}`,
    oauth: (sourceSlug: string): ActionRoute => `action/oauth/${sourceSlug}`,
    addSource: (): ActionRoute => 'action/add-source',
    deleteSource: (sourceSlug: string): ActionRoute => `action/delete-source/${sourceSlug}`,
    setPermissionMode: (sessionId: string, mode: PermissionMode): ActionRoute =>
      `action/set-mode/${sessionId}?mode=${mode}`,
    copyToClipboard: (text: string): ActionRoute => `action/copy?text=${encodeURIComponent(text)}`,
  },
  view: {
    allSessions: (sessionId?: string) => sessions({ kind: 'allSessions' }, sessionId),
    flagged: (sessionId?: string) => sessions({ kind: 'flagged' }, sessionId),
    archived: (sessionId?: string) => sessions({ kind: 'archived' }, sessionId),
    state: (stateId: string, sessionId?: string) => sessions({ kind: 'state', stateId }, sessionId),
    // The compound builder encodes the id: label "a/b" becomes "label/a%2Fb" and stays one
    // segment.
    label: (labelId: string, sessionId?: string) => sessions({ kind: 'label', labelId }, sessionId),
    view: (viewId: string, sessionId?: string) => sessions({ kind: 'view', viewId }, sessionId),
    sources,
    sourcesApi: (sourceSlug?: string) => sources({ type: 'api', sourceSlug }),
    sourcesMcp: (sourceSlug?: string) => sources({ type: 'mcp', sourceSlug }),
    sourcesLocal: (sourceSlug?: string) => sources({ type: 'local', sourceSlug }),
    skills: (skillSlug?: string) =>
      buildCompoundRoute({ navigator: 'skills', details: item('skill', skillSlug) }),
    // The item type differs from that of installed skills, although the text reads
    // "skillMarketplace/skill/pptx".
    skillMarketplace: (skillId?: string) =>
      buildCompoundRoute({ navigator: 'skillMarketplace', details: item('marketplaceSkill', skillId) }),
    automations,
    automationsScheduled: (automationId?: string) => automations({ type: 'scheduled', automationId }),
    automationsEvent: (automationId?: string) => automations({ type: 'event', automationId }),
    automationsAgentic: (automationId?: string) => automations({ type: 'agentic', automationId }),
    // These places have neither filter nor item, so a fixed text is enough.
    dataSources: (): ViewRoute => 'dataSources',
    dbaDiagnostics: (): ViewRoute => 'dbaDiagnostics',
    ontology: (): ViewRoute => 'ontology',
    monitoring: (): ViewRoute => 'monitoring',
    knowledgeBase: (): ViewRoute => 'knowledgeBase',
    /** Without a page, the one that was open last. */
    settings: (page?: SettingsSubpage): ViewRoute => (page ? `settings/${page}` : 'settings'),
  },
}

/**
 * send and badges are taken out because they are not strings; the other fields can go into the
 * query unchanged.
 */
function toQueryString({ send, badges, ...params }: NewSessionParams = {}): string {
  const fields = Object.entries({
    ...params,
    send: send ? 'true' : undefined,
    badges: badges && JSON.stringify(badges),
  })
  // URLSearchParams would write undefined as the word "undefined". An empty string is kept, and
  // send: false is left out just like a missing one.
  const given = fields.filter((field): field is [string, string] => field[1] !== undefined)
  // The search parameters encode themselves when turned into text. With no fields there is no lone
  // "?" either.
  return given.length > 0 ? `?${new URLSearchParams(given)}` : ''
}
