import type { Message, ToolStatus } from '@lumet/shared/sessions/message-types'
import { closeOpenMarks } from '../markdown/close-open-marks'
import { splitMarkdownBlocks } from '../markdown/split-blocks'
import type { ActivityItem, ActivityStatus, AssistantTurn, ResponseContent, TodoItem } from './turn-types'

const STATUS: Record<ToolStatus, ActivityStatus> = {
  executing: 'running',
  backgrounded: 'running',
  completed: 'completed',
  error: 'error',
}

export function buildAssistantTurn(
  messages: readonly Message[],
  timestamp: number,
  isPast: boolean,
  isCut = false,
): AssistantTurn {
  // Words that the agent had begun when it handed over its plan don't hide it.
  const answer = messages.findLast(({ role }) => role === 'plan') ?? messages.findLast(isAnswer)
  const activities = withDepths(messages.filter((message) => message !== answer).map(toActivity))
  // A task in the background goes on while the user may already write.
  const isStreaming = messages.some(
    ({ isStreaming, toolStatus }) => isStreaming === true || toolStatus === 'executing',
  )
  return {
    type: 'assistant',
    turnId: messages.find(({ turnId }) => turnId !== undefined)?.turnId ?? messages[0]!.id,
    timestamp,
    activities,
    response: answer && toResponse(isCut ? { ...answer, content: closeCutText(answer.content) } : answer),
    // That the agent looked for its tools says nothing of what it does, and what was refused or failed was not done.
    intent: activities.findLast(
      ({ intent, toolName, status }) => intent && toolName !== 'tool_search' && status !== 'error',
    )?.intent,
    isStreaming,
    isComplete: !isStreaming && (answer !== undefined || isPast),
    todos: latestTodos(messages),
  }
}

/** Bold text in which the user stopped the answer stays bold. */
function closeCutText(text: string): string {
  return splitMarkdownBlocks(text).isFenceOpen ? text : closeOpenMarks(text)
}

/** What a sub-agent says at its end is an answer to the agent, not to the user. */
function isAnswer({ role, isIntermediate, parentToolUseId }: Message): boolean {
  return role === 'assistant' && !isIntermediate && parentToolUseId === undefined
}

export function toResponse(message: Message): ResponseContent {
  return {
    text: message.content,
    isStreaming: message.isStreaming === true,
    streamStartTime: message.isStreaming ? message.timestamp : undefined,
    messageId: message.id,
    isPlan: message.role === 'plan',
    annotations: message.annotations,
    shownFiles: message.shownFiles,
  }
}

export function toActivity(message: Message): ActivityItem {
  const shared = { id: message.id, timestamp: message.timestamp, parentId: message.parentToolUseId }
  if (message.role !== 'tool') {
    return {
      ...shared,
      type: 'intermediate',
      status: message.isStreaming ? 'running' : 'completed',
      content: message.content,
    }
  }
  const result = message.toolResult ?? message.content
  const status = STATUS[message.toolStatus ?? 'completed']
  // An engine without a better word repeats the tool's name, or the file's.
  const known = [message.toolName, message.toolInput?.file_path, message.toolInput?.path]
  const unlessKnown = (text: string | undefined) =>
    known.some((name) => name === text || isPathOf(text, name)) ? undefined : text
  return {
    ...shared,
    type: 'tool',
    status,
    toolName: message.toolName,
    toolUseId: message.toolUseId,
    toolInput: message.toolInput,
    content: result,
    intent: unlessKnown(message.toolIntent),
    displayName: unlessKnown(message.toolDisplayName),
    toolDisplayMeta: message.toolDisplayMeta,
    error: status === 'error' ? result || undefined : undefined,
  }
}

/** Whether it is the whole path of a file that the agent named from its folder. */
function isPathOf(text: string | undefined, name: unknown): boolean {
  if (typeof name !== 'string' || !text || !/^([a-z]:)?[\\/]/i.test(text)) return false
  const below = name.replace(/^(\.{1,2}[\\/])+/, '')
  return below !== '' && text.replaceAll('\\', '/').endsWith(`/${below.replaceAll('\\', '/')}`)
}

function withDepths(activities: ActivityItem[]): ActivityItem[] {
  const depths = new Map<string, number>()
  return activities.map((activity) => {
    const depth = activity.parentId === undefined ? 0 : (depths.get(activity.parentId) ?? 0) + 1
    if (activity.toolUseId !== undefined) depths.set(activity.toolUseId, depth)
    return { ...activity, depth }
  })
}

function latestTodos(messages: readonly Message[]): TodoItem[] | undefined {
  // A list that was refused never took the place of the one before.
  const isList = ({ toolName, toolStatus }: Message) => toolName === 'TodoWrite' && toolStatus !== 'error'
  const todos = messages.findLast(isList)?.toolInput?.todos
  if (!Array.isArray(todos)) return undefined
  const items = (todos as Partial<TodoItem>[]).filter((todo) => typeof todo?.content === 'string')
  return items.length > 0 ? (items as TodoItem[]) : undefined
}
