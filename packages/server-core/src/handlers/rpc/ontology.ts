/*
 * Answers a client's calls about the semantic layer of one warehouse database. The handlers that
 * query or change it directly first merge the caller's workspace, the data source and the database
 * name into one target, then pass that to the function or warehouse tool that does the work. Long
 * jobs also get a callback that pushes progress to the calling client alone. Running a workflow is
 * different: it composes a prompt, creates an agent session, answers with the session's id and
 * only then sends the prompt into that session.
 */
import { errorText } from '@lumet/core/error-text'
import {
  ONTOLOGY,
  type OntologyProgressEvent,
  type OntologyWorkflowArgs,
} from '@lumet/shared/protocol/contracts/ontology'
import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import type { Push } from '@lumet/shared/protocol/contract'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { findDifferingModels } from '../../ontology/differing-models'
import { buildOntology } from '../../ontology/ontology-build'
import { readOntologyGraph } from '../../ontology/ontology-graph'
import { initOntology } from '../../ontology/ontology-init'
import { readOntologyState } from '../../ontology/ontology-state'
import { checkCompleteness, listDbTables } from '../../ontology/table-lists'
import { askWarehouse, callTool, findMovedAt, type WarehouseTarget } from '../../ontology/warehouse-queries'
import { composeBuildPrompt, composeYamlPrompt, type WorkflowPrompt } from '../../ontology/workflow-prompts'
import { resolveWorkflowScript } from '../../ontology/workflow-scripts'
import { TAVREL_SOURCE_SLUG } from '../../warehouse/server-launch'
import { getBoundDataSource } from '../../warehouse/workspace-bindings'
import { makeOnce } from '../../transport/make-once'
import { getCallerWorkspaceId } from '../caller-workspace'
import { tellFailedTurn } from '../failed-turn'
import { answerFailure } from '../failure-answer'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'

/**
 * Two names have composers of their own, and every other name must resolve to a script, whose path
 * goes into a message for the agent. A throw from here lands in the catch of runOntologyWorkflow,
 * which turns it into an error event and a failed answer.
 */
async function composePrompt(
  workspaceId: string,
  name: string,
  args: OntologyWorkflowArgs,
): Promise<WorkflowPrompt> {
  if (name === 'ontology-build') return composeBuildPrompt(args)
  if (name === 'ontology-generate-yaml') return composeYamlPrompt(workspaceId, args)
  const script = await resolveWorkflowScript(name, args)
  if (!script) throw new Error('Workflow script not found')
  const notes = 'The tables and database info are already embedded in the script — do NOT pass args.'
  return { message: `Call the workflow tool with scriptPath "${script}". ${notes}` }
}

/** The semantic layer of the database that is bound to the caller's workspace. */
export function registerOntologyHandlers(server: RpcServer, deps: HandlerDeps): void {
  const { sessionManager: sessions, platform } = deps
  const { logger } = platform
  const workspaceOf = (ctx: RequestContext) => getCallerWorkspaceId(ctx, deps) ?? ''

  // Takes the channel and the caller first and returns a plain callback, so the init and build
  // code can report events without knowing the server or the client. Only the client id is kept,
  // so other windows of the same workspace don't get these events.
  const progress =
    (push: Push<[OntologyProgressEvent]>, { clientId }: RequestContext) =>
    (event: OntologyProgressEvent) =>
      server.push(push, { to: 'client', clientId }, event)

  // An explicitly chosen data source wins over the one bound to the workspace: with "a" bound and
  // "b" chosen, the target is "b". The fallback applies only to null or undefined. movedAt is
  // looked up for the id that was picked, so the two must stay together.
  const targetOf = (ctx: RequestContext, database?: string, chosenId?: string): WarehouseTarget => {
    const workspaceId = workspaceOf(ctx)
    const dataSourceId = chosenId ?? getBoundDataSource(workspaceId)
    return { workspaceId, dataSourceId, database, movedAt: findMovedAt(dataSourceId) }
  }

  // Nobody awaits this turn, and the workflow call has already been answered when it starts. The
  // catch is therefore the one place where a failed send is logged and told to the client; without
  // it the rejection would go unhandled.
  const startTurn = (ctx: RequestContext, sessionId: string, message: string) => {
    sessions.sendMessage(sessionId, message, { eventClientId: ctx.clientId }).catch((failure: unknown) => {
      logger.error('Failed to start a workflow:', failure)
      tellFailedTurn(server, ctx, sessionId, failure)
    })
  }

  registerHandlers(server, ONTOLOGY, {
    // Handlers that take no data source id, like this one, work on the source bound to the
    // caller's workspace.
    getOntologyStats: (ctx, database) => readOntologyState(targetOf(ctx, database)),
    listOntologyDomains: (ctx, database) => askWarehouse(targetOf(ctx, database), 'list_domains'),
    // An absent or empty domain is left out of the tool's arguments altogether instead of being
    // sent as an empty value. The domain overview below does the same.
    listOntologyConcepts: (ctx, domain, database) =>
      askWarehouse(targetOf(ctx, database), 'list_all_concepts', domain ? { domain } : {}),
    getOntologyDomainOverview: (ctx, domain, database) =>
      askWarehouse(targetOf(ctx, database), 'get_domain_overview', domain ? { domain } : {}),
    getOntologyGraph: (ctx, domain, database) => readOntologyGraph(targetOf(ctx, database), domain),
    // The call inside refers to the imported function, not to this property, so it doesn't
    // recurse. The same goes for buildOntology and findDifferingModels.
    initOntology: (ctx, database, dataSourceId) =>
      initOntology(targetOf(ctx, database, dataSourceId), progress(ONTOLOGY.onOntologyInitProgress, ctx)),
    buildOntology: (ctx, database) =>
      buildOntology(targetOf(ctx, database), progress(ONTOLOGY.onOntologyBuildProgress, ctx)),
    syncOntologyYaml: (ctx, database, wanted, dataSourceId) =>
      answerFailure(logger, 'Failed to sync semantic models', async () => {
        // Anything but the exact word "pull", including a missing value, counts as "push", so the
        // tool gets one of these two words.
        const direction = wanted === 'pull' ? 'pull' : 'push'
        const target = targetOf(ctx, database, dataSourceId)
        const result = await callTool(target, 'sync_semantic_models', { direction })
        return { success: true, result } as const
      }),
    saveOntologyYaml: (ctx, loadedText, text, database, dataSourceId, fileName) =>
      answerFailure(logger, 'Failed to save a semantic model', async () => {
        const texts = { loaded_text: loadedText, text, file_name: fileName }
        const target = targetOf(ctx, database, dataSourceId)
        const saved = (await callTool(target, 'save_semantic_model', texts)) as Record<string, unknown>
        // The tool's reply is only cast, not checked, so its fields are normalised here: a missing
        // matched count becomes 0, and in_file counts only when it is strictly true, so 1 or
        // "true" gives false.
        return {
          success: true,
          matched: Number(saved.matched ?? 0),
          isInFile: saved.in_file === true,
        } as const
      }),
    findDifferingModels: (ctx, database, dataSourceId) =>
      findDifferingModels(targetOf(ctx, database, dataSourceId)),
    listOntologyDbTables: (ctx, database) =>
      answerFailure(logger, 'Failed to list the tables', async () => {
        return { success: true, result: await listDbTables(targetOf(ctx, database)) } as const
      }),
    resolveOntologyWorkflow: (_ctx, name, args) => resolveWorkflowScript(name, args ?? undefined),
    // Two agents at once would write the same models over each other.
    runOntologyWorkflow: makeOnce(async (ctx, name, given) => {
      const args = given ?? {}
      const workspaceId = workspaceOf(ctx)
      const send = progress(ONTOLOGY.onOntologyWorkflowProgress, ctx)
      const tell = (label: string) => send({ phase: 'workflow', status: 'running', label })
      try {
        // Composing comes before the session is created, so an unknown workflow name or a failing
        // composer leaves no empty session behind.
        const { message, extraSystemPrompt } = await composePrompt(workspaceId, name, args)
        tell(`Running: ${name}`)
        // Data source and database are passed as the caller gave them, without the fallback to the
        // workspace's binding that targetOf has. An empty database name leaves the key out
        // entirely.
        const { id } = await sessions.createSession(workspaceId, {
          name: `Ontology: ${name}`,
          enabledSourceSlugs: [TAVREL_SOURCE_SLUG],
          ownPermissionMode: 'allow-all',
          extraSystemPrompt,
          dataSourceId: args.dataSourceId,
          ...(args.database && { database: args.database }),
        })
        // Goes to every client of the workspace, unlike the progress events, so that other windows
        // can learn of the new session too.
        const created = { type: 'session_created', sessionId: id, workspaceId } as const
        server.push(SESSIONS.onSessionEvent, { to: 'workspace', workspaceId }, created)
        // The caller has to know the session before it hears of it.
        setImmediate(() => startTurn(ctx, id, message))
        tell(`Build running in session ${id}`)
        // Success means that the session exists and its first message is scheduled, not that the
        // turn went well. Later failures travel through startTurn.
        return { success: true, sessionId: id }
      } catch (failure) {
        const error = errorText(failure)
        // The caller gets the same error text twice, as a final progress event with done set and
        // as the answer, so a listener on either one sees the end.
        send({ phase: 'workflow', status: 'error', error, done: true })
        return { success: false, error }
      }
    }),
    checkOntologyCompleteness: (ctx, database) => checkCompleteness(targetOf(ctx, database)),
  })
}
