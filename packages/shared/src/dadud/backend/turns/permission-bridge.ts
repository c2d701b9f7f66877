import { cutText } from '@lumet/core/cut-text'
import { isRecord } from '@lumet/core/is-record'
import { randomBytes } from 'node:crypto'
import { normalize } from 'node:path'
import type { JsonRpcParams } from '../../../utils/json-rpc-peer'
import type { PermissionMode } from '../../permission-mode'
import type { PermissionRequest, PermissionRequestType, UserQuestion } from '../../permission-request'
import type { ToolCall, ToolVerdict } from '../../policy/tool-gate'
import { asRecord, asRecords, asText, asTexts, type LooseRecord } from '../lenient-record'
import { POOL_SERVER_NAME } from '../settings/mcp-server-list'
import { normalizeToolName } from './tool-names'

const DEFAULT_DESCRIPTION = 'Orvan Code requests permission'
const MAX_IMPACT_CHARS = 500
const CANCELLED = { outcome: { outcome: 'cancelled' } }

type Answers = Record<string, string>

const TYPE_BY_KIND: Record<string, PermissionRequestType> = {
  execute: 'bash',
  edit: 'file_write',
  delete: 'file_write',
  move: 'file_write',
  fetch: 'api_mutation',
}

function permissionTypeForKind(kind: string | undefined): PermissionRequestType {
  return (kind !== undefined && Object.hasOwn(TYPE_BY_KIND, kind) && TYPE_BY_KIND[kind]) || 'mcp_mutation'
}

function parseAskUserQuestions(value: unknown): UserQuestion[] | undefined {
  const questions = asRecords(value)
    .map(({ question, header, options, multiSelect }) => ({
      question: asText(question) ?? '',
      header: asText(header) ?? '',
      options: asRecords(options)
        .map((option) => ({
          label: asText(option.label) ?? '',
          description: asText(option.description) ?? '',
        }))
        .filter((option) => option.label !== ''),
      ...(typeof multiSelect === 'boolean' && { multiSelect }),
    }))
    .filter(({ question, header, options }) => question && header && options.length > 0)
  return questions.length > 0 ? questions : undefined
}

/** What the call will change, as far as its content says. */
function permissionImpact(toolCall: LooseRecord): string | undefined {
  for (const item of asRecords(toolCall.content)) {
    if (item.type === 'diff') return `Will modify ${asText(item.path) ?? 'a file'}`
    const text = item.type === 'content' ? asText(asRecord(item.content).text) : undefined
    if (text !== undefined) return cutText(text, MAX_IMPACT_CHARS)
  }
  return undefined
}

/** How the rules see what the engine asks about. */
function toToolCall(params: JsonRpcParams): ToolCall {
  const { title, kind, rawInput, _meta } = asRecord(params.toolCall)
  const { toolName: knownName, limits, allowed } = asRecord(_meta)
  const name = asText(knownName) ?? asText(title)
  const toolName = normalizeToolName(name, asText(kind)).replace(`mcp__${POOL_SERVER_NAME}__`, 'mcp__')
  return { toolName, input: asRecord(rawInput), limits: asText(limits), allowed: asTexts(allowed) }
}

export function toPermissionRequest(requestId: string, params: JsonRpcParams): PermissionRequest {
  const toolCall = asRecord(params.toolCall)
  const input = asRecord(toolCall.rawInput)
  const kind = asText(toolCall.kind)
  const description = asText(toolCall.title) ?? DEFAULT_DESCRIPTION
  const toolName = normalizeToolName(asText(asRecord(toolCall._meta).toolName) ?? description, kind)
  // Of a server's tool they are what it is given: whoever answered them would agree to the call without having seen it.
  const questions = toolName.startsWith('mcp__') ? undefined : parseAskUserQuestions(input.questions)
  const type =
    questions || toolName === 'ask_user_question' ? 'ask_user_question' : permissionTypeForKind(kind)
  const place = asRecord(asRecord(toolCall._meta).place)
  const directory = type === 'bash' ? asText(input.directory) : undefined
  const optional = {
    command: asText(input.command) ?? asText(input.cmd),
    // Thousands of `./` would push the command out of sight.
    directory: directory && normalize(directory),
    reason: asText(input.reason),
    impact: permissionImpact(toolCall),
    problem: asText(asRecord(toolCall._meta).problem),
    questions,
    // The impact is cut off, and nobody should agree to half a query.
    // Where it happens stands first, and no argument of that name can pass for it.
    toolInput: type === 'mcp_mutation' ? { ...place, ...input, ...place } : undefined,
    change: type === 'file_write' ? input : undefined,
    metadata: isRecord(input.metadata) ? { source: asText(input.metadata.source) } : undefined,
  }
  return {
    requestId,
    toolName,
    description,
    type,
    ...(Object.fromEntries(
      Object.entries(optional).filter(([, value]) => value !== undefined),
    ) as typeof optional),
  }
}

/** The engine's reply. A refusal is always "cancelled", never a chosen option. */
export function createPermissionResponse(
  options: LooseRecord[],
  allowed: boolean,
  alwaysAllow = false,
  answers?: Answers,
): JsonRpcParams {
  if (!allowed) return CANCELLED
  const outcome = { outcome: 'selected', optionId: selectPermissionOption(options, alwaysAllow) }
  return answers ? { outcome, answers } : { outcome }
}

function selectPermissionOption(options: LooseRecord[], alwaysAllow: boolean): string {
  const idOf = (test: (id: string, kind: unknown) => boolean) =>
    options
      .map((option) => ({ id: asText(option.optionId), kind: option.kind }))
      .find(({ id, kind }) => id !== undefined && test(id, kind))?.id
  return (
    (alwaysAllow ? idOf((id, kind) => kind === 'allow_always' || id.includes('always')) : undefined) ??
    idOf((id, kind) => id === 'proceed_once' || kind === 'allow_once') ??
    idOf((_id, kind) => kind !== 'reject_once' && kind !== 'reject_always') ??
    'proceed_once'
  )
}

export interface PermissionBridgeOwner {
  onPermissionRequest?: (request: PermissionRequest) => void
  getPermissionMode(): PermissionMode
  /** Whether the user has to be asked at all. */
  judgeToolCall(call: ToolCall): Promise<ToolVerdict>
  /** The user allows such calls for the rest of the session. */
  rememberToolCall(call: ToolCall): void
  debug(text: string): void
}

interface PendingRequest {
  options: LooseRecord[]
  call: ToolCall
  /** What the tool gets in place of its arguments, once the user agrees. */
  modifiedInput?: LooseRecord
  answer: (response: JsonRpcParams) => void
}

/** Keeps each of the engine's permission requests open until the user has answered or the turn is stopped. */
export class PermissionBridge {
  private readonly pending = new Map<string, PendingRequest>()
  private stops = 0

  constructor(private readonly owner: PermissionBridgeOwner) {}

  async handlePermissionRequest(params: JsonRpcParams): Promise<JsonRpcParams> {
    const options = asRecords(params.options)
    const call = toToolCall(params)
    const stopsBefore = this.stops
    const verdict = await this.owner.judgeToolCall(call)
    // Nobody should have to answer for a turn that was stopped meanwhile.
    if (this.stops !== stopsBefore) return CANCELLED
    if (verdict.type === 'block') return { ...CANCELLED, _meta: { reason: verdict.reason } }
    const isForUser = asRecord(asRecord(params.toolCall)._meta).isForUser === true
    if (verdict.type === 'allow' && !isForUser)
      return { ...createPermissionResponse(options, true), _meta: { isByRule: true } }
    const { request, modifiedInput } = verdict.type === 'prompt' ? verdict : {}
    const { onPermissionRequest } = this.owner
    if (!onPermissionRequest) {
      return createPermissionResponse(options, this.owner.getPermissionMode() === 'allow-all', true)
    }
    // Not a mere count: an answer given late, or in another session, must never open another request.
    const requestId = `orvan-permission-${randomBytes(8).toString('hex')}`
    const response = new Promise<JsonRpcParams>((answer) =>
      this.pending.set(requestId, { options, call, modifiedInput, answer }),
    )
    try {
      onPermissionRequest({ ...toPermissionRequest(requestId, params), ...request })
    } catch (error) {
      this.owner.debug(`Orvan permission callback failed: ${(error as Error).message}`)
      this.respond(requestId, false)
    }
    const answer = await response
    return answer.outcome === CANCELLED.outcome ? answer : this.refuseIfForbidden(call, answer)
  }

  /** An answer to a request that is no longer open changes nothing. */
  respond(requestId: string, allowed: boolean, alwaysAllow?: boolean, answers?: Answers): void {
    const request = this.pending.get(requestId)
    if (!request) return
    this.pending.delete(requestId)
    if (allowed && alwaysAllow) this.owner.rememberToolCall(request.call)
    const { options, modifiedInput: rawInput } = request
    const response = createPermissionResponse(options, allowed, alwaysAllow, answers)
    request.answer(allowed && rawInput ? { ...response, _meta: { rawInput } } : response)
  }

  /** The user may have gone over to Plan mode while the request lay open in another window. */
  private async refuseIfForbidden(call: ToolCall, response: JsonRpcParams): Promise<JsonRpcParams> {
    const verdict = await this.owner.judgeToolCall(call)
    return verdict.type === 'block' ? { ...CANCELLED, _meta: { reason: verdict.reason } } : response
  }

  cancelPendingPermissions(): void {
    this.stops++
    for (const requestId of [...this.pending.keys()]) this.respond(requestId, false)
  }
}
