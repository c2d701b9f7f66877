/*
 * Runs the server's half of an OAuth sign-in. Starting prepares a flow, files it under its state
 * and gives the client only what it needs to open the browser. Completing finds the flow by that
 * state, checks that flow and client belong together, trades the code for a credential and then
 * tells the waiting session and the workspace's windows. Cancelling drops the flow, and revoking
 * works on the stored credential without any flow. The flows live in one store for each
 * registration and are not written to disk here.
 */
import {
  getWorkspaceByNameOrId,
  getWorkspaceOrThrow,
} from '@lumet/shared/config/workspaces/workspace-registry'
import { OAuthFlowStore } from '@lumet/shared/oauth/flow-store'
import type { PreparedOAuthFlow } from '@lumet/shared/oauth/prepared-oauth-flow'
import { OAUTH } from '@lumet/shared/protocol/contracts/oauth'
import { SOURCES } from '@lumet/shared/protocol/contracts/sources'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { toPageSource } from '@lumet/shared/sources/page-source'
import { markSourceNeedsReauth } from '@lumet/shared/sources/save-source'
import { exchangeAndStore, prepareOAuth, type SourceAuthResult } from '@lumet/shared/sources/sign-in'
import { deleteSourceCredential } from '@lumet/shared/sources/source-credentials'
import { loadSource, loadWorkspaceSources } from '@lumet/shared/sources/source-folders'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { randomUUID } from 'node:crypto'
import { checkSeenAddress } from '../../sessions/requests/auth-messages'
import { getCallerWorkspaceId } from '../caller-workspace'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'

interface PendingFlow {
  /**
   * Returned to the client beside the state, and required again with it: the state finds the flow,
   * this id has to match it.
   */
  flowId: string
  prepared: PreparedOAuthFlow
  /**
   * As loaded at the start. Completion uses this copy and doesn't look the source up by its slug
   * again.
   */
  source: LoadedSource
  /**
   * Completing and cancelling are left to the client that started the flow.
   */
  ownerClientId: string
  workspaceId: string
  /** The session's request that the sign-in answers. */
  sessionId?: string
  authRequestId?: string
  /** A code works once, but the line may be cut before the client has heard what it brought. */
  completion?: { code: string; result: Promise<SourceAuthResult> }
}

/**
 * Signs users in to sources. The client opens the browser and receives the code; whatever is secret stays here, where
 * the workspace lies.
 */
export function registerOAuthHandlers(server: RpcServer, deps: HandlerDeps): void {
  const { sessionManager, platform } = deps
  const { logger } = platform
  const flows = new OAuthFlowStore<PendingFlow>()

  // Finds the source in the caller's workspace, so the same slug may stand for different sources
  // to different callers. It throws if there is no workspace or no such source, and callers need
  // no check of their own.
  const findSource = (ctx: RequestContext, slug: string) => {
    const workspaceId = getCallerWorkspaceId(ctx, deps)
    if (!workspaceId) throw new Error('No workspace bound to this client')
    const source = loadSource(getWorkspaceOrThrow(workspaceId).rootPath, slug)
    if (!source) throw new Error(`Source not found: ${slug}`)
    return { workspaceId, source }
  }
  // Sends the whole list and not just the change. For a workspace that is no longer registered the
  // list is empty.
  const pushSources = (workspaceId: string) => {
    const workspace = getWorkspaceByNameOrId(workspaceId)
    const sources = workspace ? loadWorkspaceSources(workspace.rootPath) : []
    server.push(
      SOURCES.onSourcesChanged,
      { to: 'workspace', workspaceId },
      workspaceId,
      sources.map(toPageSource),
    )
  }

  // The exchange comes first, since the session's answer and the pushed list both report its
  // outcome. A result with success false goes the same way as a good one; only an exception skips
  // the rest.
  const complete = async (flow: PendingFlow, code: string): Promise<SourceAuthResult> => {
    const { workspaceId, source, prepared, sessionId, authRequestId } = flow
    const result = await exchangeAndStore(source, prepared, code)
    const sourceSlug = source.config.slug
    // A sign-in that didn't start from a session's request has nobody waiting for an answer.
    if (sessionId && authRequestId) {
      await sessionManager.completeAuthRequest(sessionId, { requestId: authRequestId, sourceSlug, ...result })
    }
    pushSources(workspaceId)
    logger.info(`[OAuth] Flow complete for ${sourceSlug} (success=${result.success})`)
    return result
  }

  registerHandlers(server, OAUTH, {
    startOAuth: async (ctx, { sourceSlug, sessionId, authRequestId, ...callback }) => {
      const { workspaceId, source } = findSource(ctx, sourceSlug)
      // The session is loaded only if both ids are given. Otherwise the check below gets undefined
      // instead of a message.
      const session = sessionId && authRequestId ? await sessionManager.getSession(sessionId) : null
      // Has to run before anything is prepared: the user agreed to the address shown in the
      // message, and the source may have been changed since.
      checkSeenAddress(
        session?.messages.find((message) => message.authRequestId === authRequestId),
        source,
      )
      const prepared = await prepareOAuth(source, callback)
      // Only these two leave the prepared flow; the rest of it stays in the store.
      const { authUrl, state } = prepared
      const flowId = randomUUID()
      const ownerClientId = ctx.clientId
      flows.store(state, { flowId, prepared, source, ownerClientId, workspaceId, sessionId, authRequestId })
      logger.info(`[OAuth] Flow started for ${sourceSlug} (flow=${flowId})`)
      return { authUrl, state, flowId }
    },
    completeOAuth: async (ctx, { flowId, code, state }) => {
      const flow = flows.getByState(state)
      if (!flow) throw new Error('Unknown or expired OAuth flow')
      if (flow.flowId !== flowId) throw new Error('Flow ID mismatch')
      if (flow.ownerClientId !== ctx.clientId) throw new Error('OAuth flow owned by different client')
      // The promise is stored without an await in between, so two calls that arrive together share
      // one exchange. A repeat after the end gets the same promise, with its result or its error.
      flow.completion ??= { code, result: complete(flow, code) }
      // If the flow began with code a, a later call with a gets the stored result, and one with b
      // ends here.
      if (flow.completion.code !== code) throw new Error('Unknown or expired OAuth flow')
      return flow.completion.result
    },
    cancelOAuth: (ctx, { flowId, state }) => {
      const flow = flows.getByState(state)
      // An unknown state leaves flow undefined, whose flowId differs from the given one, so that
      // case returns here too. Nothing tells the client which reason it was.
      if (flow?.flowId !== flowId || flow.ownerClientId !== ctx.clientId) return
      // An exchange that has already begun has its own reference to the flow and runs on.
      flows.remove(state)
      logger.info(`[OAuth] Flow cancelled for ${flow.source.config.slug}`)
    },
    revokeOAuth: async (ctx, { sourceSlug }) => {
      const { workspaceId, source } = findSource(ctx, sourceSlug)
      await deleteSourceCredential(source)
      // Marked before the push, which loads the sources again and so carries the new status.
      markSourceNeedsReauth(source.workspaceRootPath, sourceSlug, 'Signed out by user')
      pushSources(workspaceId)
      logger.info(`[OAuth] Revoked credentials for ${sourceSlug}`)
      return { success: true }
    },
  })
}
