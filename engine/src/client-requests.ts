/*
 * Carries the engine's side of the talk with its client over one JSON-RPC peer. Progress goes out
 * as notifications that nobody waits for, while permission questions and the fetching of waiting
 * messages are requests whose replies are awaited. Replies are read as unknown data, field by
 * field, so an outcome that is not understood counts as a refusal, and a failed fetch as no
 * messages.
 */
import { isRecord } from '@lumet/core/is-record'
import type { JsonRpcPeer } from '@lumet/shared/utils/json-rpc-peer'
import { createClientMcpServers, type ClientMcpServers } from './mcp/client-mcp-servers'
import { optionalText } from './params'
import { readPromptBlocks, type PromptBlock } from './prompt-blocks'
import type { SessionUpdate } from './sessions/history-updates'
import type { EngineSession } from './sessions/session'
import { asRecord } from './settings/settings-file'
import { untilAborted } from './until-aborted'
import type { PreviewItem, Tool, ToolArguments, UserAnswer } from './tools/tool'

/**
 * What one question needs. `session` gives the id and is handed to the tool's `place`; `signal` is
 * never sent, it only bounds the wait for the reply.
 */
interface PermissionQuestion {
  session: EngineSession
  id: string
  tool: Tool
  args: ToolArguments
  /** Names the option that reaches beyond this call. */
  always: string
  preview: PreviewItem[]
  isForUser?: boolean
  /** Why the user's rules can't answer it. */
  problem?: string
  /** What was allowed before holds as long as this stays the same. */
  limits?: string
  allowed?: string[]
  signal: AbortSignal
}

/**
 * A message the user sent while a turn was running, already turned into blocks for the prompt.
 */
export interface DrainedMessage {
  blocks: PromptBlock[]
  displayText: string
  messageId?: string
}

/** What the engine tells its client and asks of it. */
export interface ClientRequests {
  /** The app judges calls by rules of its own, and its user can answer questions. */
  readonly isDesktop: boolean
  sendUpdate(sessionId: string, update: SessionUpdate): void
  askPermission(question: PermissionQuestion): Promise<UserAnswer>
  drainMessages(sessionId: string): Promise<DrainedMessage[]>
  readonly mcpServers: ClientMcpServers
}

export function createClientRequests(peer: JsonRpcPeer, isDesktop: boolean): ClientRequests {
  return {
    isDesktop,
    mcpServers: createClientMcpServers(peer),

    sendUpdate(sessionId, update) {
      // Not awaited, so a slow client doesn't hold up the turn.
      void peer.notify('session/update', { sessionId, update })
    },

    async askPermission(question) {
      const { session, id, tool, args, always, preview, isForUser, problem, limits, allowed, signal } =
        question
      const answer = peer.request<Record<string, unknown>>('session/request_permission', {
        sessionId: session.id,
        toolCall: {
          toolCallId: id,
          title: tool.title(args),
          kind: tool.kind,
          rawInput: args,
          content: preview,
          _meta: {
            toolName: tool.trueName ?? tool.name,
            place: tool.place?.(args, session),
            ...(isForUser && { isForUser }),
            problem,
            limits,
            allowed,
          },
        },
        options: [
          { optionId: 'proceed_once', name: 'Yes', kind: 'allow_once' },
          { optionId: 'proceed_always', name: always, kind: 'allow_always' },
          { optionId: 'cancel', name: 'No', kind: 'reject_once' },
        ],
      })
      // The user may never answer, so the wait is tied to the signal of the turn.
      const { outcome, answers, _meta } = asRecord(await untilAborted(answer, signal))
      const { outcome: kind, optionId } = asRecord(outcome)
      // Both the kind and the option must fit. "selected" with "proceed_always" gives isAllowed
      // and isAlways, "selected" with "proceed_once" only isAllowed; "cancelled", or "selected"
      // with an id that was not offered, gives neither.
      const isAlways = kind === 'selected' && optionId === 'proceed_always'
      return {
        isAllowed: isAlways || (kind === 'selected' && optionId === 'proceed_once'),
        isAlways,
        isByRule: asRecord(_meta).isByRule === true,
        answers: asRecord(answers),
        reason: optionalText(asRecord(_meta).reason),
        ...(isRecord(asRecord(_meta).rawInput) && { args: asRecord(asRecord(_meta).rawInput) }),
      }
    },

    // Takes two forms of reply, plain texts with ids in a second list, and whole items, and brings
    // both to one shape; the texts come first. After a failed request the reply is an empty
    // record, which yields an empty list.
    async drainMessages(sessionId) {
      const reply = asRecord(
        await peer.request('lumet/drainMidTurnQueue', { sessionId }).catch((error: Error) => {
          // The messages stay with the client, which sends them as the next turn.
          console.error(`Waiting messages were not given: ${error.message}`)
        }),
      )
      const texts: unknown[] = Array.isArray(reply.messages) ? reply.messages : []
      const ids: unknown[] = Array.isArray(reply.messageIds) ? reply.messageIds : []
      const items: unknown[] = Array.isArray(reply.items) ? reply.items : []
      // An id belongs to the text at the same index, so a text that is no string is dropped here,
      // with its id, and not filtered out beforehand. With messages ["a", 5, "b"] and ids ["x",
      // "y", "z"], "b" still gets "z".
      return [
        ...texts.flatMap((text, index) =>
          typeof text === 'string'
            ? [{ content: [{ type: 'text', text }], displayText: text, messageId: ids[index] }]
            : [],
        ),
        ...items.map(asRecord),
      ].map(({ content, displayText, messageId }) => ({
        blocks: readPromptBlocks(content),
        displayText: optionalText(displayText) ?? '',
        messageId: optionalText(messageId),
      }))
    },
  }
}
