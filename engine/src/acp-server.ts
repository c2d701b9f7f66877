/*
 * Answers the client's JSON-RPC methods for sessions, models and settings within one engine
 * process. Open sessions live in one map that the handlers share; session/new and session/load put
 * them there, and a prompt or a change of model, mode or option needs to find them there. Prompts
 * of a session go through its queue, and changes to its data wait at the end of lastPrompt.
 * Listing, renaming, deleting, rewinding and reading updates also work on sessions that are just
 * on disk. On a load, history and commands reach the client as updates before the answer.
 */
import { PROXY_VARIABLES, SET_PROXY_METHOD } from '@lumet/shared/config/proxy-variables'
import { isCompactCommand } from '@lumet/shared/dadud/compact-command'
import { getRecordedModel, SESSION_NOT_FOUND } from '@lumet/shared/dadud/engine-transcript'
import { leaveServers } from '@lumet/shared/mcp/connections/connections'
import { JsonRpcError, type JsonRpcHandler, type JsonRpcParams } from '@lumet/shared/utils/json-rpc-peer'
import { untilAnswering } from '@lumet/shared/utils/answering-paths'
import { forgetEdits } from './approval'
import type { ClientRequests } from './client-requests'
import { COMPACT_COMMAND, compactSession } from './compact'
import { runHooks } from './hooks/run-hooks'
import { toMcpServer } from './mcp/mcp-server'
import { describeModels, setDefaultModel } from './model/model-entries'
import { optionalText, refuse, requireText } from './params'
import { promptText, readPromptBlocks } from './prompt-blocks'
import { buildHistoryUpdates } from './sessions/history-updates'
import { openPresentTranscript } from './sessions/moved-workspace'
import {
  cancelPrompts,
  createSession,
  enqueuePrompt,
  HANDED_OVER,
  openTranscript,
  parseApprovalMode,
  recordModel,
  type EngineSession,
  type SessionPlace,
} from './sessions/session'
import { listSessions, placeRecord, titleRecord } from './sessions/session-index'
import {
  deleteTranscript,
  hasTranscript,
  isUserTurn,
  openFileTranscript,
  rewindTranscript,
} from './sessions/transcript'
import { asRecord } from './settings/settings-file'
import { createSettingsHandlers } from './settings-server'
import { describeSkills } from './skills'
import { forgetContents, recallFiles } from './tools/seen-files'
import { beginTurn } from './turn'
import { runTurn } from './turn-loop'

/**
 * cwd is the one part that has to be there. A list of servers that is no array counts as empty,
 * and a server without a name is called 'server'.
 */
function readPlace(params: JsonRpcParams): SessionPlace {
  const { data_source_id, database, data_folder } = asRecord(params._meta)
  const servers: unknown[] = Array.isArray(params.mcpServers) ? params.mcpServers : []
  return {
    cwd: requireText(params, 'cwd'),
    mcpServers: servers.map((server) => toMcpServer(optionalText(asRecord(server).name) ?? 'server', server)),
    dataSourceId: optionalText(data_source_id),
    database: optionalText(database),
    dataFolder: optionalText(data_folder),
  }
}

function withAnsweringFolder(handlers: Record<string, JsonRpcHandler>): Record<string, JsonRpcHandler> {
  const wait = (handler: JsonRpcHandler) => async (params: JsonRpcParams) => {
    await untilAnswering(optionalText(params.cwd) ?? '.')
    return handler(params)
  }
  return Object.fromEntries(Object.entries(handlers).map(([method, handler]) => [method, wait(handler)]))
}

export interface AcpServer {
  handlers: Record<string, JsonRpcHandler>
  /** Completes when every turn has recorded how it was stopped, and the hooks were told. */
  endAllSessions(): Promise<unknown>
}

/** Serves the sessions of one process; those that choose no model get the given one. */
export function createAcpServer(client: ClientRequests, modelId?: string): AcpServer {
  const sessions = new Map<string, EngineSession>()

  // A session that exists on disk but was not loaded by this process fails here too, so the client
  // has to load it before it prompts.
  function requireSession(params: JsonRpcParams): EngineSession {
    const id = requireText(params, 'sessionId')
    const session = sessions.get(id)
    if (!session) throw new JsonRpcError(SESSION_NOT_FOUND, `Session not found: ${id}`)
    return session
  }

  /** The model's setting and the commands; the latter go ahead, so that the client has them with the answer. */
  function presentSession(session: EngineSession) {
    const { availableSkills, availableSkillDetails } = describeSkills(session.cwd)
    client.sendUpdate(session.id, {
      sessionUpdate: 'available_commands_update',
      availableCommands: [COMPACT_COMMAND],
      _meta: { availableSkills, availableSkillDetails },
    })
    return {
      models: describeModels(session.cwd, session.modelId),
      modes: { currentModeId: session.mode },
    }
  }

  // Last step of both new and load. The model given to the server is the last resort, after the
  // session's own and the recorded one.
  function beginSession(session: EngineSession, source: 'startup' | 'resume') {
    // Has to be asked before the set below. Loading a session that is already open then runs no
    // second SessionStart hook.
    const isNew = !sessions.has(session.id)
    session.modelId ??= modelId
    sessions.set(session.id, session)
    const presented = presentSession(session)
    const model = presented.models.currentModelId ?? undefined
    if (isNew) void runHooks(session, 'SessionStart', { source, model })
    return { sessionId: session.id, ...presented }
  }

  async function newSession(params: JsonRpcParams) {
    const place = readPlace(params)
    await untilAnswering(place.cwd)
    // The app opens sessions without servers for titles and drafts, which are not kept.
    const session = createSession(place, undefined, client.isDesktop && place.mcpServers.length === 0)
    openTranscript(session).append(placeRecord(session.cwd))
    return beginSession(session, 'startup')
  }

  async function loadSession(params: JsonRpcParams) {
    const id = requireText(params, 'sessionId')
    const place = readPlace(params)
    await untilAnswering(place.cwd)
    if (!sessions.has(id) && !hasTranscript(id))
      throw new JsonRpcError(SESSION_NOT_FOUND, `Session not found: ${id}`)
    const session = sessions.get(id) ?? createSession(place, id)
    // A running turn ends where it began.
    if (session.prompts.size > 0) chooseData(session, place)
    else Object.assign(session, place)

    const transcript = session.scratch ?? openPresentTranscript(id)
    // A move adds another record and leaves the old ones, so the last one counts. With none at
    // all, cwd is undefined below and a record is written.
    const lastPlace = transcript.records.findLast(({ subtype }) => subtype === 'session_place')
    const { cwd, workspacePath } = lastPlace?.systemPayload ?? {}
    // Without the variable, the recorded path is compared with itself, and only cwd can show a
    // move: recorded /a and given /b adds a record, /a and /a does not.
    const { LUMET_WORKSPACE_PATH = workspacePath } = process.env
    if (cwd !== place.cwd || workspacePath !== LUMET_WORKSPACE_PATH) {
      // A move is no activity: the session keeps its time.
      transcript.append(placeRecord(place.cwd, transcript.records.at(-1)?.timestamp))
    }
    session.modelId ??= getRecordedModel(transcript.records)
    // The model has loaded these once, and takes them for there.
    const parts = transcript.records.flatMap(({ message }) => message?.parts ?? [])
    for (const { functionCall } of parts) if (functionCall) session.loadedTools.add(functionCall.name)
    // beginSession adds the id to the map, so this has to come before it. Hung onto lastPrompt,
    // the recall is done before the next prompt, and the load need not wait for it.
    if (!sessions.has(id))
      session.lastPrompt = session.lastPrompt.then(() => recallFiles(session, transcript.records))
    for (const update of buildHistoryUpdates(transcript.records)) client.sendUpdate(id, update)
    return beginSession(session, 'resume')
  }

  async function prompt(params: JsonRpcParams) {
    const session = requireSession(params)
    const blocks = readPromptBlocks(params.prompt)
    const text = promptText(blocks)
    const { messageId: givenId, isStopped } = asRecord(params._meta)
    const messageId = optionalText(givenId)
    const stopReason = await enqueuePrompt(session, async (signal) => {
      // Waits inside the queue, so the folder is asked when the turn's time has come and not when
      // the prompt arrives.
      await untilAnswering(session.cwd)
      // The user stopped it on its way: it is recorded as such, and nothing else.
      const turn = beginTurn(session, client, isStopped === true ? AbortSignal.abort() : signal)
      return isCompactCommand(text) ? compactSession(turn, text, messageId) : runTurn(turn, blocks, messageId)
    })
    return { stopReason }
  }

  async function setModel(session: EngineSession, modelId: string) {
    await untilAnswering(session.cwd)
    const { availableModels } = describeModels(session.cwd)
    // Checked against the models for the session's folder before anything changes, so a refused id
    // leaves session and transcript as they were.
    if (!availableModels.some((model) => model.modelId === modelId)) throw refuse(`Unknown model: ${modelId}`)
    if (session.modelId === modelId) return
    session.modelId = modelId
    recordModel(openTranscript(session), modelId)
  }

  /** A running turn ends on the data that its model was told of, and its user asked for. */
  function chooseData(session: EngineSession, choice: Partial<SessionPlace>) {
    // On an idle session this happens right away, ahead of a later prompt. Object.assign also
    // copies undefined, so an option without a value clears the earlier choice.
    session.lastPrompt = session.lastPrompt.then(() => Object.assign(session, choice))
  }

  async function setOption(params: JsonRpcParams) {
    const session = requireSession(params)
    const value = optionalText(params.value)
    if (params.configId === 'model') await setModel(session, value ?? '')
    else if (params.configId === 'data_source_id') chooseData(session, { dataSourceId: value })
    else if (params.configId === 'database') chooseData(session, { database: value })
    else throw refuse(`Unknown option: ${String(params.configId)}`)
    return {}
  }

  // Cancels first, so that the hook runs when the turns are over. Here the hook is awaited,
  // because endAllSessions promises that it was told.
  async function endSession(session: EngineSession) {
    await cancelPrompts(session)
    await runHooks(session, 'SessionEnd')
  }

  // The prompts have to end before the transcript goes, or a running turn could write to it again.
  // An id that is not open here has no prompts to cancel and no hook to run, but its transcript is
  // deleted all the same.
  async function deleteSession(params: JsonRpcParams) {
    const id = requireText(params, 'sessionId')
    const session = sessions.get(id)
    if (session) {
      await cancelPrompts(session)
      void runHooks(session, 'SessionEnd')
    }
    sessions.delete(id)
    void leaveServers(id)
    deleteTranscript(id)
    return { success: true }
  }

  function renameSession(params: JsonRpcParams) {
    const id = requireText(params, 'sessionId')
    const title = requireText(params, 'title').trim()
    // A blank title or an unknown id is answered with false and not with an error; a missing title
    // is an error.
    if (title === '' || !hasTranscript(id)) return { success: false }
    const { records, append } = openFileTranscript(id)
    // It is not listed yet, so the client would never hear of its name again.
    if (!records.some(isUserTurn)) return { success: false }
    // Takes the time of the last record, so that a new name does not make the session look
    // recently used.
    append(titleRecord(title, records.at(-1)?.timestamp))
    return { success: true }
  }

  // Cancels before it cuts, so that no running turn appends to what is being cut.
  async function rewindSession(params: JsonRpcParams) {
    const id = requireText(params, 'sessionId')
    const messageId = requireText(params, 'messageId')
    const session = sessions.get(id)
    if (session) await cancelPrompts(session)
    rewindTranscript(id, messageId)
    // Comes after the cut: the session may remember files from the part that is gone. A session
    // that is not open has no such memory, and gets it from the shortened records on its next
    // load.
    if (session) forgetContents(session)
    return { success: true }
  }

  // Returns the history in the answer, while loadSession sends it as updates, and opens no
  // session.
  function loadUpdates(params: JsonRpcParams) {
    const id = requireText(params, 'sessionId')
    const scratch = sessions.get(id)?.scratch
    if (!scratch && !hasTranscript(id)) throw new JsonRpcError(SESSION_NOT_FOUND, `Session not found: ${id}`)
    // One engine may read the sessions of other workspaces than its own.
    const transcript = scratch ?? openPresentTranscript(id, optionalText(params.workspacePath))
    return { updates: buildHistoryUpdates(transcript.records) }
  }

  return {
    handlers: {
      initialize: ({ protocolVersion }) => ({ protocolVersion: protocolVersion ?? 1 }),
      'session/new': newSession,
      'session/load': loadSession,
      'session/prompt': prompt,
      'session/cancel': async (params) => {
        // An id that is not open is no error here: there is nothing to cancel.
        const session = sessions.get(requireText(params, 'sessionId'))
        if (session) await cancelPrompts(session, params.isHandover === true ? HANDED_OVER : undefined)
        return {}
      },
      'session/set_mode': (params) => {
        const mode = parseApprovalMode(params.modeId)
        if (!mode) throw refuse(`Unknown mode: ${String(params.modeId)}`)
        const session = requireSession(params)
        // Going back to default withdraws the standing permission for edits. Choosing default
        // while it is already set leaves it.
        if (mode === 'default' && session.mode !== mode) forgetEdits(session)
        session.mode = mode
        return {}
      },
      'session/set_model': async (params) => {
        const modelId = requireText(params, 'modelId')
        // Comes first, since it throws for an unknown model, which then does not become the
        // default. The 'model' option of setOption changes the session alone.
        await setModel(requireSession(params), modelId)
        setDefaultModel(modelId)
        return {}
      },
      'session/set_config_option': setOption,
      'session/list': (params) => {
        const { size, workspacePath, sessionIds } = asRecord(params._meta)
        const query = {
          cwd: requireText(params, 'cwd'),
          workspacePath: optionalText(workspacePath),
          sessionIds: Array.isArray(sessionIds) ? (sessionIds as string[]) : undefined,
        }
        const pageSize = typeof size === 'number' && size > 0 ? size : undefined
        return listSessions(query, optionalText(params.cursor), pageSize)
      },
      deleteSession,
      renameSession,
      rewindSession,
      'orvan/session/loadUpdates': loadUpdates,
      [SET_PROXY_METHOD]: (params) => {
        // Each call sets the whole group: a variable that is absent or empty in the params is
        // removed from the environment, so naming one clears the others.
        for (const name of PROXY_VARIABLES) {
          const value = optionalText(params[name])
          if (value) process.env[name] = value
          else delete process.env[name]
        }
        return {}
      },
      'orvan/control/workspace/mcp/runtime-add': (params) => client.mcpServers.add(params),
      ...withAnsweringFolder(createSettingsHandlers()),
    },
    endAllSessions: () => Promise.all([...sessions.values()].map(endSession)),
  }
}
