import { cutText } from '@lumet/core/cut-text'
import { isRecord } from '@lumet/core/is-record'
import { formatToolInput } from '@lumet/shared/dadud/permission-request'
import { keepWordsInOrder } from '@lumet/core/command-words'
import { showHidden } from '@lumet/core/show-hidden'
import type { PermissionOption, PermissionRequestEvent, PermissionResponse } from '../bridge/channel-bridge'
import { sanitizeQuotedText } from '../text/sanitize-text'

type Request = PermissionRequestEvent['request']

const MAX_TITLE_LENGTH = 160
/** Their title tells only which tool, file or question it is; of others, such as a page, it says all. */
const SHOWN_WHOLE = new Set(['other', 'edit', 'switch_mode'])

/** A chat must not be flooded with a whole file. */
const MAX_CHANGE_LENGTH = 3000

export function permissionTitle({ toolCall }: Request): string {
  return sanitizeQuotedText(toolCall?.title || 'Tool use', MAX_TITLE_LENGTH)
}

function formatGiven(input: Record<string, unknown>, limit: number): string {
  const text = formatToolInput(input)
  return text.length <= limit ? text : `${cutText(text, limit)}\n… (${text.length - limit} more characters)`
}

/**
 * The command itself, whole, under a title that may be the agent's own idea of it. It stands as code, which no platform
 * takes for Markdown or for the mark of an image, and which its own backticks must not end.
 */
function describeCall(request: Request): string[] {
  const title = permissionTitle(request).replaceAll('`', "'")
  const { rawInput: input, title: givenTitle = '', kind } = request.toolCall ?? {}
  // What a server's tool is given may name a machine beside the command, and all of it is shown.
  const { command, directory } = isRecord(input) && kind !== 'other' ? input : {}
  const subject =
    typeof command === 'string' && command.trim() !== ''
      ? command
      : isRecord(input) && kind !== undefined && SHOWN_WHOLE.has(kind)
        ? formatGiven(input, kind === 'edit' ? MAX_CHANGE_LENGTH : Infinity)
        : // The end of a long path says where it leads.
          givenTitle.length > MAX_TITLE_LENGTH
          ? givenTitle
          : ''
  if (!subject) return ['Command:', title]
  const shown = showHidden(subject)
  const code = (subject === command ? keepWordsInOrder(shown) : shown).replaceAll('``', '`\u200B`')
  return [
    ...(title === subject ? [] : [title, '']),
    ...(typeof directory === 'string'
      ? [`Folder: ${sanitizeQuotedText(directory, 1024).replaceAll('`', "'")}`]
      : []),
    ...['Command:', '```', code, '```'],
  ]
}

/**
 * Asks the chat whether a tool may run. `address` writes a command so that the bot hears it in a group where it has to be
 * named; `question` is what the agent works on.
 */
export function formatPermissionRequest(
  { request }: Pick<PermissionRequestEvent, 'request'>,
  address?: (command: string) => string,
  question?: string,
): string {
  const always = approvalAlwaysOption(request)
  const name = (command: string) => address?.(command) ?? command
  const isNamed = name('/deny') !== '/deny'
  const width = name('/approve-always').length
  return [
    'Permission required to run a tool',
    ...(question ? [`For "${question}"`] : []),
    '',
    ...describeCall(request),
    '',
    address && !isNamed ? 'Mention the bot, and write:' : 'Reply with:',
    `${name('/approve').padEnd(width)} allow once`,
    ...(always ? [`${name('/approve-always')} ${always.label}`] : []),
    `${name('/deny').padEnd(width)} deny`,
  ].join('\n')
}

/** The option that reaches beyond this call; the narrowest, when there are several. */
function approvalAlwaysOption({ options = [] }: Request): { optionId: string; label: string } | undefined {
  const always = options.filter(({ kind }) => kind === 'allow_always')
  const scoped = (scope: string) => always.find(({ optionId }) => optionId.toLowerCase().includes(scope))
  const option = scoped('project') ?? scoped('user') ?? always[0]
  return option && { optionId: option.optionId, label: sanitizeQuotedText(option.name || 'always allow', 80) }
}

const selected = ({ optionId }: Pick<PermissionOption, 'optionId'>): PermissionResponse => ({
  outcome: { outcome: 'selected', optionId },
})

function denialResponse({ options = [] }: Request): PermissionResponse {
  const option =
    options.find(({ kind }) => kind === 'reject_once') ??
    options.find(({ kind, optionId }) => kind === undefined && optionId === 'cancel')
  return option ? selected(option) : { outcome: { outcome: 'cancelled' } }
}

/** The engine's answer for a reply in the chat; none when the engine doesn't offer it. */
export function responseFor(
  decision: 'approve' | 'approve-always' | 'deny',
  request: Request,
): PermissionResponse | undefined {
  if (decision === 'deny') return denialResponse(request)
  const option =
    decision === 'approve'
      ? request.options?.find(({ kind }) => kind === 'allow_once')
      : approvalAlwaysOption(request)
  return option && selected(option)
}
