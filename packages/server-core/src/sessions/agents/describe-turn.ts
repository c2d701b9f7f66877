import { cutText } from '@lumet/core/cut-text'
import { errorText } from '@lumet/core/error-text'
import { isFromMessenger } from '@lumet/messaging-gateway/messaging-adapter'
import { tellTime } from '@lumet/shared/prompts/turn-context'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { loadDataSources } from '../../warehouse/data-source-store'
import { describeDataSource } from '../../warehouse/describe-data-source'
import { getWorkingFolder, type ManagedSession } from '../managed-session'
import { isSeedDue, isUnknown } from './earlier-messages'
import { dataSourceOf } from './warehouse-context'

/** That of the turn. */
export const findOwnMessage = (messages: Message[]): number =>
  messages.findLastIndex(({ role, isQueued }) => role === 'user' && !isQueued)

const findSummary = (messages: Message[]): number =>
  messages.findLastIndex(({ statusType }) => statusType === 'compaction_complete')

/**
 * The last question that the agent has answered: what was told beside it need not be told again. None when the agent no
 * longer sees it, as after a summary.
 */
export function findHeardQuestion(managed: ManagedSession): Message | undefined {
  const { messages } = managed
  const own = findOwnMessage(messages)
  const answer = messages.findLastIndex(
    ({ role }, index) => index < own && ['assistant', 'tool'].includes(role),
  )
  const question = messages.findLast(({ role }, index) => index < answer && role === 'user')
  const isSeen = question && !isSeedDue(managed) && !isUnknown(managed, question)
  return isSeen && messages.indexOf(question) > findSummary(messages) ? question : undefined
}

/** A summary of the conversation may tell the plan in a few words only. */
function findUnseenPlan(managed: ManagedSession): string | undefined {
  const { messages } = managed
  const plan = messages.findLastIndex(({ role }) => role === 'plan')
  const isUnseen = plan <= findSummary(messages) && !findHeardQuestion(managed)
  return isUnseen ? messages[plan]?.planPath : undefined
}

/** It waits until the plan is carried out, and the agent wrote the plan without it. */
function listWordsBeforePlan({ messages }: ManagedSession): string[] {
  const plan = messages.findLast(({ role }) => role === 'plan')
  return messages.flatMap(({ role, content, isQueued, timestamp }) =>
    plan && role === 'user' && isQueued && timestamp < plan.timestamp ? [content] : [],
  )
}

/** After what the session was given other data than it asked before: one that nobody asked in between counts for nothing. */
function findChangeOfData(managed: ManagedSession): string | undefined {
  const { messages, dataSourceId, database, formerDataSources = [] } = managed
  const source = loadDataSources().find(({ id }) => id === dataSourceId)
  const nameDatabase = (chosen?: string) => chosen || source?.database
  const isOfOther = ({ timestamp }: Message): boolean => {
    if (timestamp < (source?.movedAt ?? 0)) return true
    const former = formerDataSources.find(({ until }) => timestamp < until)
    if (!former) return false
    return former.id !== dataSourceId || nameDatabase(former.database) !== nameDatabase(database)
  }
  const own = findOwnMessage(messages)
  // It is tried again, and the agent goes on from what it had found.
  if (messages.slice(own).some((message) => message.role === 'tool' && isOfOther(message)))
    return 'since you began to work on this message'
  const heard = findHeardQuestion(managed)
  if (heard && !isOfOther(heard)) return undefined
  // The turn's own message may have been sent before the change.
  const last = messages.slice(0, own).findLast((message) => message.role === 'user' && isOfOther(message))
  return last && `after the answer to ${JSON.stringify(cutText(last.content, 200))}`
}

/** The data source, in the first turn since it leads to another database: its name says nothing of that. */
export function findMovedSource({
  messages,
  dataSourceId,
}: ManagedSession): TavrelDataSourceRecord | undefined {
  // Failures and notes come without the data source.
  const found = messages.findLast(({ role }) => role === 'assistant' || role === 'tool')
  return (
    found && loadDataSources().find(({ id, movedAt = 0 }) => id === dataSourceId && found.timestamp < movedAt)
  )
}

const countMinutesWaited = ({ writtenAt = Infinity }: ManagedSession): number =>
  Math.floor((Date.now() - writtenAt) / 60_000)

/** Behind a long turn, over a restart or on its way from a phone, a message may wait until the next day. */
function describeWait(managed: ManagedSession): string[] {
  const { writtenAt = Infinity, triggeredBy, timeZone } = managed
  if (countMinutesWaited(managed) < 1) return []
  const time = tellTime(writtenAt, triggeredBy?.timezone, timeZone)
  return [
    `This message has waited since ${time}: "today", "now" and the like mean that moment in it, not the time above.`,
  ]
}

/** On a phone, people see an answer only once it is whole: a "yes" that was written before is none to its question. */
function describeCrossing(managed: ManagedSession): string[] {
  const { messages, hasTurnWaited, writtenAt = Infinity } = managed
  // A messenger's clock may go a little behind this one.
  const hasWaited = hasTurnWaited || countMinutesWaited(managed) > 0
  const own = findOwnMessage(messages)
  const last = messages.slice(0, own).findLast(({ role }) => role === 'user' || role === 'assistant')
  return hasWaited && last?.role === 'assistant' && !last.isIntermediate && writtenAt < last.timestamp
    ? [
        "The user wrote this message before your last answer was there, so it replies to nothing that you ask or offer in that. If you can't tell what it means without that, ask.",
      ]
    : []
}

/** A window shows the folder, but a phone doesn't, and a colleague may have chosen it. */
function describeNewFolder(managed: ManagedSession): string[] {
  const { messages, formerFolders = [], turnMessageId } = managed
  const own = findOwnMessage(messages)
  const last = messages.slice(0, own).findLast(({ role }) => role === 'user')
  const former = last && formerFolders.find(({ until }) => last.timestamp < until)
  const folder = getWorkingFolder(managed)
  if (!former || former.path === folder) return []
  const change = `The working folder was changed after the answer to ${JSON.stringify(cutText(last.content, 200))}, from ${JSON.stringify(former.path)} to ${JSON.stringify(folder)}.`
  const care =
    ' The user may not know that: where both folders have a file that may be meant, say which one you read, and ask before you change it.'
  return [isFromMessenger(turnMessageId) ? change + care : change]
}

const describeMessenger = ({ turnMessageId }: ManagedSession): string[] =>
  isFromMessenger(turnMessageId)
    ? [
        'The user wrote this message on a messenger, which shows your answer as plain text and opens no files: write lists in place of tables, charts and links to files. They could not answer `ask_user_question`, and the work would stand still: ask in your answer.',
      ]
    : []

/** Else the agent would take the other files for all there is. */
const describeMissingFiles = ({ missingFiles }: ManagedSession): string[] =>
  missingFiles
    ? [`The user attached more files to this message, which you don't get: ${JSON.stringify(missingFiles)}.`]
    : []

const describeOutdatedCopies = ({ outdatedCopies = [] }: ManagedSession): string[] =>
  outdatedCopies.length > 0
    ? [
        `These files have changed since the user attached them: ${JSON.stringify(outdatedCopies)}. The copies that you have show how they were: read the files themselves, or have them attached again, before you answer by them.`,
      ]
    : []

/** What the model is told of one turn only: it may be otherwise in the next. */
export function describeTurn(managed: ManagedSession): string {
  const lines = [
    ...describeWait(managed),
    ...describeCrossing(managed),
    ...describeNewFolder(managed),
    ...describeMessenger(managed),
    ...describeMissingFiles(managed),
    ...describeOutdatedCopies(managed),
  ]
  try {
    lines.push(describeDataSource(dataSourceOf(managed)))
    const change = findChangeOfData(managed)
    if (change && managed.extraSystemPrompt)
      lines.push('Where your instructions name a database or its models, these count in their place.')
    if (change)
      lines.push(
        `The data source was changed or replaced ${change}. Figures up to then may come from another database: ask this one anew rather than reuse them, and say so where you compare with them. Name the data source in your answer: whoever writes now, maybe from a phone, may not know of the change.`,
      )
  } catch (error) {
    // Also without the data source's name, the agent can answer.
    lines.push(`<data_source>Not known: ${errorText(error)}</data_source>`)
  }
  const isFirstTurn = managed.messages.filter(({ role }) => role === 'user').length <= 1
  if (managed.triggeredBy && isFirstTurn)
    lines.push(
      "An automation wrote this message, and nobody may be there to answer. Don't ask back: choose what is sensible, and say what you chose. Hand over no plan: what the mode forbids, such as files in Plan mode, give in your answer, and say that the automation needs the `permissionMode` `allow-all` for it. Where its text calls a skill by `@name` that you don't have, say so first: it was renamed, removed or switched off.",
    )
  const planPath = findUnseenPlan(managed)
  if (planPath)
    lines.push(`If the plan that you submitted last is still to be carried out, read it first: ${planPath}`)
  const words = listWordsBeforePlan(managed)
  if (words.length > 0)
    lines.push(
      `Before they saw your plan, the user also wrote what you have not read yet: ${JSON.stringify(words)}. It counts for this turn, also where the plan says otherwise; to be answered, it comes again as a message of its own.`,
    )
  return lines.join('\n\n')
}
