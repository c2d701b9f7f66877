/*
 * Sorts channel names into two sets when the module loads and answers from the first whether a
 * channel stays on this machine. Whole groups are taken with `all`; a group that is split gives
 * single channels to one set and the rest to the other through `allBut`. A channel added to a
 * whole group therefore follows that group, and one added to a split group lands in the second set
 * unless it is left out there and named above.
 */
import { RPC_CHANNELS } from './channel-names'

/** Channels of this machine and this app: they go to the local server, whatever workspace a window shows. */
export const LOCAL_ONLY_CHANNELS: ReadonlySet<string> = new Set<string>([
  ...all(RPC_CHANNELS.remote),
  RPC_CHANNELS.sessions.GET_FOR_WORKSPACE,
  ...all(RPC_CHANNELS.workspaces),
  ...all(RPC_CHANNELS.window),
  RPC_CHANNELS.file.OPEN_DIALOG,
  RPC_CHANNELS.file.READ_USER_ATTACHMENT,
  ...all(RPC_CHANNELS.debug),
  ...all(RPC_CHANNELS.theme),
  ...all(RPC_CHANNELS.system),
  ...all(RPC_CHANNELS.update),
  ...all(RPC_CHANNELS.shell),
  ...all(RPC_CHANNELS.menu),
  ...all(RPC_CHANNELS.deeplink),
  ...all(RPC_CHANNELS.auth),
  ...all(RPC_CHANNELS.onboarding),
  RPC_CHANNELS.settings.GET_NETWORK_PROXY,
  RPC_CHANNELS.settings.SET_NETWORK_PROXY,
  RPC_CHANNELS.settings.GET_SERVER_CONFIG,
  RPC_CHANNELS.settings.SET_SERVER_CONFIG,
  RPC_CHANNELS.settings.GET_SERVER_STATUS,
  ...all(RPC_CHANNELS.dialog),
  RPC_CHANNELS.skills.OPEN_EDITOR,
  RPC_CHANNELS.skills.OPEN_FINDER,
  ...all(RPC_CHANNELS.notification),
  ...all(RPC_CHANNELS.input),
  ...all(RPC_CHANNELS.power),
  ...all(RPC_CHANNELS.appearance),
  ...all(RPC_CHANNELS.tools),
  ...all(RPC_CHANNELS.caching),
  ...all(RPC_CHANNELS.memory),
  ...all(RPC_CHANNELS.badge),
  ...all(RPC_CHANNELS.releaseNotes),
  ...all(RPC_CHANNELS.gitbash),
  ...all(RPC_CHANNELS.browserPane),
])

/** Channels declared to follow the workspace to its server. Routing reads only the set above. */
export const REMOTE_ELIGIBLE_CHANNELS: ReadonlySet<string> = new Set<string>([
  ...all(RPC_CHANNELS.server),
  ...allBut(RPC_CHANNELS.sessions, 'GET_FOR_WORKSPACE'),
  ...all(RPC_CHANNELS.transfer),
  ...all(RPC_CHANNELS.tasks),
  ...allBut(RPC_CHANNELS.file, 'OPEN_DIALOG', 'READ_USER_ATTACHMENT'),
  ...all(RPC_CHANNELS.fs),
  ...all(RPC_CHANNELS.credentials),
  ...all(RPC_CHANNELS.llmConnections),
  ...allBut(
    RPC_CHANNELS.settings,
    'TEST_ORVAN_PROVIDER_ENDPOINT',
    'GET_NETWORK_PROXY',
    'SET_NETWORK_PROXY',
    'GET_SERVER_CONFIG',
    'SET_SERVER_CONFIG',
    'GET_SERVER_STATUS',
  ),
  ...all(RPC_CHANNELS.preferences),
  ...all(RPC_CHANNELS.drafts),
  ...all(RPC_CHANNELS.sources),
  RPC_CHANNELS.ontology.CHECK_COMPLETENESS,
  ...all(RPC_CHANNELS.oauth),
  ...all(RPC_CHANNELS.workspace),
  ...all(RPC_CHANNELS.permissions),
  ...allBut(RPC_CHANNELS.skills, 'OPEN_EDITOR', 'OPEN_FINDER'),
  ...all(RPC_CHANNELS.statuses),
  ...all(RPC_CHANNELS.labels),
  ...all(RPC_CHANNELS.views),
  ...all(RPC_CHANNELS.toolIcons),
  ...all(RPC_CHANNELS.logo),
  ...all(RPC_CHANNELS.git),
  ...all(RPC_CHANNELS.automations),
  ...all(RPC_CHANNELS.resources),
  ...all(RPC_CHANNELS.messaging),
])

/**
 * Matches the exact string, not the prefix: `sessions:getForWorkspace` gives true, `sessions:get`
 * false. A name in neither set also gives false, with no error.
 */
export function isLocalOnly(channel: string): boolean {
  return LOCAL_ONLY_CHANNELS.has(channel)
}

/**
 * Stays a function declaration, as `allBut` does: the sets above call both while the module loads,
 * and a `const` down here would not be initialised yet.
 */
function all(group: Record<string, string>): string[] {
  return Object.values(group)
}

/**
 * Leaves out by key, not by channel string, and `keyof G` makes the compiler reject a key that the
 * group lacks. With the keys GET and OPEN_EDITOR and the latter in `left`, only GET's channel
 * comes back.
 */
function allBut<G extends Record<string, string>>(group: G, ...left: (keyof G)[]): string[] {
  return Object.keys(group).flatMap((key) => (left.includes(key) ? [] : [group[key]!]))
}
