/*
 * Puts together what a page must know before it can start: which server to connect to, which
 * warnings to show and which optional parts to offer. The two exported functions differ only in
 * the server they describe; warnings and offers come from the same helpers, so both kinds of app
 * agree on them.
 */
import { FEATURE_FLAGS } from '@lumet/shared/config/feature-flags'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import type { WindowSetup } from '../../bridge/main-requests'
import type { LocalServer } from '../server/local-server'
import type { ChosenServer } from '../remote-servers/chosen-server'

/** For a page that uses this app's own server, and perhaps the one of its workspace beside it. */
export function describeLocalSetup({ port, token }: LocalServer, workspaceId: string): WindowSetup {
  // An empty id skips the lookup. That case and a workspace without a remote server both give
  // null, not undefined.
  const remoteServer = (workspaceId && getWorkspaceByNameOrId(workspaceId)?.remoteServer) || null
  return {
    server: { kind: 'local', port, token, workspaceId, remoteServer },
    systemWarnings: getSystemWarnings(),
    ...getOffers(),
  }
}

/** For a page of an app that runs no server. */
export function describeThinClientSetup(server: ChosenServer, workspaceId: string): WindowSetup {
  return {
    server: { kind: 'only', ...server, workspaceId },
    systemWarnings: getSystemWarnings(),
    ...getOffers(),
  }
}

function getOffers(): Pick<WindowSetup, 'isServerModeOffered' | 'optionalViews'> {
  // With only `automations` switched on, the views are `['automations']`; with neither, the list
  // is empty.
  const { embeddedServer, automations, skillMarketplace } = FEATURE_FLAGS
  return {
    isServerModeOffered: embeddedServer,
    optionalViews: [
      ...(automations ? ['automations'] : []),
      ...(skillMarketplace ? ['skillMarketplace'] : []),
    ],
  }
}

function getSystemWarnings(): WindowSetup['systemWarnings'] {
  // Only the exact text `1` counts as missing; `true` or an unset variable doesn't.
  const { LUMET_VCREDIST_MISSING, LUMET_VCREDIST_URL } = process.env
  return { vcredistMissing: LUMET_VCREDIST_MISSING === '1', downloadUrl: LUMET_VCREDIST_URL }
}
