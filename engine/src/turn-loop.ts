import { errorText } from '@lumet/core/error-text'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { untilAnswering } from '@lumet/shared/utils/answering-paths'
import { askModel } from './ask-model'
import { isContextFull, makeRoom } from './compact'
import { runHooks } from './hooks/run-hooks'
import type { ChatTool, ModelAnswer } from './model/chat-types'
import { ChatTooLong } from './model/request-errors'
import { promptParts, promptText, type PromptBlock } from './prompt-blocks'
import { keepCalledSkills } from './sessions/called-skills'
import { buildChatMessages } from './sessions/chat-messages'
import { recordModel, type EngineSession } from './sessions/session'
import { disabledSkills, listSkills } from './skills'
import { buildSystemPrompt } from './system-prompt'
import { parseArguments, runToolCall } from './tool-calls'
import { askUserQuestionTool } from './tools/ask-user-question'
import { BUILT_IN_TOOLS } from './tools/built-in-tools'
import { exitPlanModeTool } from './tools/exit-plan-mode'
import { FIRST_TOOLS, SUBMIT_PLAN_TOOL } from './tools/first-tools'
import { loadMcpTools } from './tools/mcp-tools'
import { forgetToldChanges } from './tools/seen-files'
import type { Tool } from './tools/tool'
import { labelTool } from './tools/tool-search'
import { recordContext } from './turn-context'
import { toStopReason, untilStopped, type StopReason, type Turn } from './turn'

/** Up to so many tools of servers are offered at once; of more, the model loads those it wants. */
const MAX_DIRECT_TOOLS = 30

/** So many answers in a row that their endpoint cut within a call: the model doesn't learn to say less, and each costs. */
const MAX_CUT_ANSWERS = 5

/** Of the servers' tools, those that the model has from the start on, and those that it loads. */
function splitTools({ mcpTools }: EngineSession): { first: Tool[]; further: Tool[] } {
  if (mcpTools.length <= MAX_DIRECT_TOOLS) return { first: mcpTools, further: [] }
  const isFirst = ({ name }: Tool) => FIRST_TOOLS.has(name)
  return { first: mcpTools.filter(isFirst), further: mcpTools.filter((tool) => !isFirst(tool)) }
}

function offeredTools(session: EngineSession, isDesktop: boolean): Tool[] {
  if (session.scratch) return []
  const { first, further } = splitTools(session)
  // In the order in which they came, so that the list only grows and endpoints can go on from their cache.
  const loaded = [...session.loadedTools].flatMap((name) => further.find((tool) => tool.name === name) ?? [])
  const direct = [...first, ...loaded]
  const hasPlanTool = direct.some(({ name }) => name === SUBMIT_PLAN_TOOL)
  const builtIn = BUILT_IN_TOOLS.filter((tool) => {
    // Who writes from a chat elsewhere has no form to answer in.
    if (tool === askUserQuestionTool) return isDesktop
    return tool !== exitPlanModeTool || !hasPlanTool
  })
  return [...builtIn, ...direct]
}

const toChatTool = ({ name, description, parameters }: Tool): ChatTool => ({
  type: 'function',
  function: { name, description, parameters },
})

const isQuestionToModel = ({ name }: { name: string }) => /(^|__)call_llm$/.test(name)

/** One after another, since a call may need what the last one did. Questions to models that stand together don't. */
async function runToolCalls(turn: Turn, calls: ModelAnswer['toolCalls']): Promise<void> {
  for (let start = 0; start < calls.length;) {
    const other = calls.findIndex((call, index) => index >= start && !isQuestionToModel(call))
    const end = other === start ? start + 1 : other < 0 ? calls.length : other
    const results = await Promise.allSettled(calls.slice(start, end).map((call) => runToolCall(turn, call)))
    for (const result of results) if (result.status === 'rejected') throw result.reason
    start = end
  }
}

async function converse(
  turn: Turn,
  messageUuid: string,
  skills: LoadedSkill[],
  lostSkills: LoadedSkill[],
): Promise<StopReason> {
  const { session, transcript, client, signal } = turn
  let missingServers: string[] = []
  if (!session.scratch) {
    const loaded = await loadMcpTools(session, client.mcpServers.listFor(session.id), signal, (server) =>
      turn.sendUpdate({ sessionUpdate: 'server_wait_update', server }),
    )
    session.mcpTools = loaded.tools
    missingServers = loaded.failures
  }
  let mayMakeRoom = true
  let cutAnswers = 0
  for (;;) {
    await untilAnswering(session.cwd)
    const tools = offeredTools(session, client.isDesktop)
    const furtherTools = splitTools(session).further.map(labelTool)
    const ask = () => {
      const messages = buildChatMessages(transcript.records, { skills: [...skills, ...lostSkills] })
      // A turn that failed goes on; endpoints want somebody else to have spoken last.
      if (messages.at(-1)?.role === 'assistant')
        messages.push({ role: 'user', content: 'Your answer broke off. Go on.' })
      if (!session.scratch) {
        const content = buildSystemPrompt(session, {
          isDesktop: client.isDesktop,
          skills,
          furtherTools,
          missingServers,
        })
        messages.unshift({ role: 'system', content })
      }
      return askModel(turn, messages, tools.map(toChatTool))
    }
    if (mayMakeRoom && isContextFull(turn)) {
      await makeRoom(turn, messageUuid).catch((error: unknown) => {
        signal.throwIfAborted()
        // There is still some, and without a summary the session would never answer again.
        mayMakeRoom = false
        console.error(`The conversation was not summed up: ${errorText(error)}`)
      })
    }
    const answer = await ask().catch(async (error: unknown) => {
      if (error instanceof ChatTooLong && (await makeRoom(turn, messageUuid))) return ask()
      throw error
    })
    const reason = toStopReason(answer.finishReason)
    const last = answer.toolCalls.at(-1)
    if (!last) return reason
    // Cut before its arguments came, it would run as if there were none.
    if (reason !== 'end_turn' && last.arguments.trim() === '') last.arguments = '{'
    await runToolCalls(turn, answer.toolCalls)
    signal.throwIfAborted()
    // Not every endpoint says that it has cut one.
    const isCut = reason !== 'end_turn' || answer.toolCalls.some((call) => !parseArguments(call.arguments))
    cutAnswers = isCut ? cutAnswers + 1 : 0
    if (cutAnswers === MAX_CUT_ANSWERS) return reason === 'end_turn' ? 'max_tokens' : reason
  }
}

/**
 * Takes the user's message, lets the model answer and use its tools until it calls none. A message that is here already
 * is sent again because its turn has failed: that turn goes on.
 */
export function runTurn(turn: Turn, blocks: PromptBlock[], messageId?: string): Promise<StopReason> {
  const { session, transcript, signal } = turn
  const { parts, lastingContext, turnContext } = promptParts(session, blocks)
  const known = messageId && transcript.records.find((record) => record.messageId === messageId)
  if (known) {
    transcript.takeBackInterruption()
    // What it was told beside the message is told anew.
    forgetToldChanges(session)
  }
  recordModel(transcript, session.modelId)
  const { uuid } = known || transcript.append({ type: 'user', messageId, message: { parts } })
  return untilStopped(turn, async () => {
    await runHooks(session, 'UserPromptSubmit', { prompt: promptText(blocks) }, signal)
    signal.throwIfAborted()
    const installed = session.scratch ? [] : listSkills(session.cwd)
    const skills = installed.filter(({ enabled }) => enabled)
    const lostSkills = keepCalledSkills(transcript, installed, disabledSkills(session.cwd))
    session.lastingContext = lastingContext
    const context = turnContext || (turn.client.isDesktop ? '' : `It is ${new Date().toString()}.`)
    await recordContext(turn, uuid, context)
    try {
      const reason = await converse(turn, uuid, skills, lostSkills)
      await runHooks(session, 'Stop', {}, signal)
      return reason
    } finally {
      // The next turn brings them anew, and sessions stay open as long as the app runs.
      session.mcpTools = []
      session.lastingContext = ''
    }
  })
}
