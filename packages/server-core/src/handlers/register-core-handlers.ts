/*
 * Gathers the handler families into one call, so that a host has a single place from which its
 * server learns what it can answer. Each function registers one family's channels on the same
 * server, and most of them draw the services they need from the same deps object, which is passed
 * on untouched. Nothing is returned and nothing is kept here. A family that is not in this list
 * has no handlers on a host that calls only this function.
 */
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { HandlerDeps, ServerHandlerContext } from './handler-deps'
import { registerAppSettingsHandlers } from './rpc/app-settings'
import { registerAuthHandlers } from './rpc/auth'
import { registerAutomationsHandlers } from './rpc/automations'
import { registerTavrelDataSourcesHandlers } from './rpc/data-sources'
import { registerDraftsHandlers } from './rpc/drafts'
import { registerEngineMemoryHandlers } from './rpc/engine-memory'
import { registerEngineSettingsHandlers } from './rpc/engine-settings'
import { registerFilesHandlers } from './rpc/files'
import { registerTavrelKnowledgeBaseHandlers } from './rpc/knowledge-base'
import { registerLabelsHandlers } from './rpc/labels'
import { registerLlmConnectionsHandlers } from './rpc/llm-connections'
import { registerMessagingHandlers } from './rpc/messaging'
import { registerOAuthHandlers } from './rpc/oauth'
import { registerOnboardingHandlers } from './rpc/onboarding'
import { registerOntologyHandlers } from './rpc/ontology'
import { registerPermissionsHandlers } from './rpc/permissions'
import { registerResourcesHandlers } from './rpc/resources'
import { registerServerHandlers } from './rpc/server-info'
import { registerSessionsHandlers } from './rpc/sessions'
import { registerSkillsHandlers } from './rpc/skills'
import { registerSourcesHandlers } from './rpc/sources'
import { registerStatusesHandlers } from './rpc/statuses'
import { registerSystemCoreHandlers } from './rpc/system'
import { registerThemesHandlers } from './rpc/themes'
import { registerTransferHandlers } from './rpc/transfer'
import { registerWorkspaceSettingsHandlers } from './rpc/workspace-settings'
import { registerWorkspaceCoreHandlers } from './rpc/workspaces'

/** Every family that all hosts serve. Called once, when the server has just begun to listen. */
export function registerCoreRpcHandlers(
  server: RpcServer,
  deps: HandlerDeps,
  serverContext?: ServerHandlerContext,
): void {
  registerAppSettingsHandlers(server, deps)
  registerAuthHandlers(server, deps)
  registerAutomationsHandlers(server, deps)
  registerTavrelDataSourcesHandlers(server, deps)
  // Drafts get the server alone, as do statuses, themes and transfers below: these four families
  // work without the host's services, so a change that needs the session manager or the logger
  // there must first widen their signature.
  registerDraftsHandlers(server)
  registerEngineMemoryHandlers(server, deps)
  registerEngineSettingsHandlers(server, deps)
  registerFilesHandlers(server, deps)
  registerTavrelKnowledgeBaseHandlers(server, deps)
  registerLabelsHandlers(server, deps)
  registerLlmConnectionsHandlers(server, deps)
  registerOAuthHandlers(server, deps)
  registerOntologyHandlers(server, deps)
  registerOnboardingHandlers(server, deps)
  registerPermissionsHandlers(server, deps)
  registerResourcesHandlers(server, deps)
  registerSessionsHandlers(server, deps)
  // A host that passes no context leaves this family out, and its calls then have no handler from
  // here. The count of clients, the server's id and its start time can't be derived from the other
  // deps, so there is no fallback.
  if (serverContext) registerServerHandlers(server, deps, serverContext)
  registerSkillsHandlers(server, deps)
  registerSourcesHandlers(server, deps)
  registerStatusesHandlers(server)
  registerSystemCoreHandlers(server, deps)
  registerThemesHandlers(server)
  registerTransferHandlers(server)
  registerWorkspaceSettingsHandlers(server, deps)
  registerWorkspaceCoreHandlers(server, deps)
  // Gets the same deps as the others although messaging is optional in them; the family is
  // registered whether or not a registry was given.
  registerMessagingHandlers(server, deps)
}
