/*
 * Takes the gateway's events by type and either hands a message to the agent or updates what is
 * known of a group. Direct and group messages pass their own checks and then meet in one last
 * step, which notes the message as the one to answer, builds the envelope and starts the delivery.
 * The routing state written here is what outgoing messages read later: chat types, the newest
 * message and whether a group takes active messages. Ids already seen are shared by all kinds of
 * message, so one that comes as two events goes on once.
 */
import type { ChannelEnvelope } from '../envelope'
import { SeenMessages } from '../inbound/seen-messages'
import { errorLine, logId } from '../text/channel-log'
import { isValidChatId, readEvent, type QQEvent } from './event'
import { matchKeywords } from './keyword-triggers'
import { buildDirectText, prepareGroupMessage, withoutMentions, type PromptText } from './prompt-text'
import type { QQConfig } from './qq-config'
import { isBotOpenId, type RoutingState } from './routing-state'

const NO_MATCH_LOG_MS = 60_000

export interface InboundOptions {
  channelName: string
  config: QQConfig
  state: RoutingState
  deliver: (envelope: ChannelEnvelope) => Promise<void>
  /** For a message whose delivery failed. */
  apologize: (envelope: ChannelEnvelope) => void
  /** Ends what is being said to the group; the text tells how much that was. */
  dropGroup: (groupId: string) => string
  log: (text: string) => void
}

/** Turns the gateway's events into messages for the agent, each once. */
export class QQInbound {
  private readonly seenMessages = new SeenMessages()
  private readonly hasKeyword: (text: string) => boolean
  /** When it was last logged of a group that nothing in it matched. */
  private readonly lastNoMatchLog = new Map<string, number>()

  constructor(private readonly options: InboundOptions) {
    this.hasKeyword = matchKeywords(options.config.keywordTriggers)
  }

  /**
   * Event types not named here pass without effect or log.
   */
  handle(type: string, data: unknown): void {
    const event = readEvent(data)
    if (type === 'C2C_MESSAGE_CREATE') this.handleC2C(event)
    else if (type === 'GROUP_AT_MESSAGE_CREATE') this.handleGroup(event)
    else if (type === 'GROUP_MESSAGE_CREATE') this.handleGroupAll(event)
    else if (type === 'GROUP_ADD_ROBOT') this.handleGroupAddRobot(event)
    else if (type === 'GROUP_DEL_ROBOT') this.handleGroupDelRobot(event)
    else if (type === 'GROUP_MSG_REJECT') this.handleGroupMsgToggle(event, false)
    else if (type === 'GROUP_MSG_RECEIVE') this.handleGroupMsgToggle(event, true)
  }

  clear(): void {
    this.seenMessages.clear()
    this.lastNoMatchLog.clear()
  }

  private handleC2C(event: QQEvent) {
    const { state, log } = this.options
    const { id, content, author } = event
    // The id is noted before the other checks, so a repeat of a dropped direct message ends here
    // without a second log line.
    if (this.isDuplicate(id) || content.trim() === '') return
    if (!author) return log('C2C message dropped: missing author')
    if (author.isBot) return log('Bot C2C message dropped')
    // Missing texts were read as empty strings, so || moves on to the next id.
    const chatId = author.userId || author.id
    if (!chatId) return log('C2C message dropped: no chatId for author')
    if (!isValidChatId(chatId)) return log(`C2C message dropped: invalid chatId (length=${chatId.length})`)
    // Delivery refuses chats of unknown type, so this must be set before the message is handed
    // over.
    state.chatTypeMap.set(chatId, 'c2c')
    const senderName = author.name || author.id || 'QQ User'
    this.handOver(event, buildDirectText(content, senderName), 'C2C handler error', {
      senderId: chatId,
      senderName,
      chatId,
      isGroup: false,
      isMentioned: true,
      isReplyToBot: false,
    })
  }

  private handleGroup(event: QQEvent) {
    const { state, log } = this.options
    // A message that holds nothing but mentions is dropped, and its id isn't noted.
    if (!this.admitGroup(event, 'Group message') || withoutMentions(event.content) === '') return
    if (this.isDuplicate(event.id)) return
    // Logged but not stopped: an answer to a fresh message needs no permission for active
    // messages.
    if (state.groupActiveMsgEnabled.get(event.groupId) === false)
      log('handleGroup: active messages disabled but @-bot allowed through (passive)')
    this.handOverGroup(event, true, 'Group message', 'Group handler error')
  }

  /** For groups that send the bot everything. */
  private handleGroupAll(event: QQEvent) {
    const { state, log } = this.options
    const { groupId } = event
    if (!this.admitGroup(event, 'Group all-message') || withoutMentions(event.content) === '') return
    const isMentioned = event.ownMention !== undefined
    const refusesActive = state.groupActiveMsgEnabled.get(groupId) === false
    // Without a mention such a message stops here, before the policy check, which would write log
    // lines of its own.
    if (!isMentioned && refusesActive)
      return log(`handleGroupAll blocked: active messages disabled for ${logId(groupId)}`)
    if (!isMentioned && !this.passesPolicy(event)) return
    if (refusesActive)
      log(
        `handleGroupAll: @-bot message allowed through (passive) despite active messages disabled for ${logId(groupId)}`,
      )
    // The id is noted last on purpose. If this event was held back above, the same message can
    // still come in as a mention event; noting it earlier would make that one a duplicate.
    if (!this.isDuplicate(event.id))
      this.handOverGroup(event, isMentioned, 'Group all-message', 'handleGroupAll error')
  }

  private handleGroupAddRobot({ groupId, operatorId }: QQEvent) {
    const { state, log } = this.options
    if (!this.isGroupId(groupId, 'handleGroupAddRobot:')) return
    state.chatTypeMap.set(groupId, 'group')
    state.save()
    log(`Added to group ${logId(groupId)} by ${logId(operatorId)}`)
  }

  private handleGroupDelRobot({ groupId, operatorId }: QQEvent) {
    const { state, log, dropGroup } = this.options
    if (!this.isGroupId(groupId, 'handleGroupDelRobot:')) return
    this.lastNoMatchLog.delete(groupId)
    // Ends the running answers first, while the group's routing entries still exist, and keeps the
    // text for the log line below.
    const dropped = dropGroup(groupId)
    state.forgetGroup(groupId)
    log(`Removed from group ${logId(groupId)} by ${logId(operatorId)}, cleaned ${dropped}`)
  }

  private handleGroupMsgToggle({ groupId }: QQEvent, isEnabled: boolean) {
    const { state, log } = this.options
    if (!this.isGroupId(groupId, 'Group msg toggle dropped:')) return
    // True and no entry work alike, since the checks compare with false.
    state.groupActiveMsgEnabled.set(groupId, isEnabled)
    state.save()
    log(`Active msg ${isEnabled ? 'enabled' : 'disabled'} for group ${logId(groupId)}`)
  }

  private isGroupId(groupId: string, context: string): boolean {
    if (isValidChatId(groupId)) return true
    // The log gets the length of a bad id, not the id itself.
    const { length } = groupId
    this.options.log(
      `${context} ${length > 0 ? `invalid group_openid (length=${length})` : 'missing group_openid'}`,
    )
    return false
  }

  /** Whether a person wrote in a known group, which the channel then remembers. */
  private admitGroup({ groupId, author, ownMention }: QQEvent, kind: string): boolean {
    const { state, log } = this.options
    // Comes first, because the lines below use the group id as a key and in the log.
    if (!this.isGroupId(groupId, `${kind} dropped:`)) return false
    if (!author) log(`${kind} dropped: missing author`)
    if (author?.isBot) log(`Bot message dropped in group ${logId(groupId)}`)
    if (!author || author.isBot) return false
    // State is saved only when the group is new, not for each message.
    if (!state.chatTypeMap.has(groupId)) {
      state.chatTypeMap.set(groupId, 'group')
      state.save()
    }
    // The first valid id learned for a group stays; later mentions don't replace it.
    if (ownMention && !state.botOpenIdByGroup.has(groupId)) this.learnBotOpenId(groupId, ownMention.openId)
    return true
  }

  private learnBotOpenId(groupId: string, openId: string) {
    const { state, log } = this.options
    // A refused id isn't stored, so the next mention in this group gets another try.
    if (!isBotOpenId(openId)) return log(`Invalid botOpenId format: ${logId(openId)}`)
    state.botOpenIdByGroup.set(groupId, openId)
    state.save()
  }

  /** Whether a message that doesn't mention the bot goes on; the group's settings may still hold it back. */
  private passesPolicy({ groupId, content, author }: QQEvent): boolean {
    const { groupAllPolicy: policy, keywordTriggers = [] } = this.options.config
    const sender = logId(author?.name || author?.id || author?.memberId)
    const log = (text: string) => this.options.log(`Group ${logId(groupId)}: ${text}`)
    if (policy === 'all') return true
    // Anything other than 'all' and 'keyword' ends here, a missing policy included: the message is
    // logged and held back.
    if (policy !== 'keyword') {
      log(`log policy — message from ${sender} not forwarded`)
    } else if (keywordTriggers.every((keyword) => keyword === '')) {
      log(`keyword policy — no keywords configured, message from ${sender} not forwarded`)
    } else if (this.hasKeyword(withoutMentions(content))) {
      return true
    } else if (Date.now() - (this.lastNoMatchLog.get(groupId) ?? 0) >= NO_MATCH_LOG_MS) {
      // Limits the log, not the check: with unmatched messages at 0, 30 and 61 seconds, the first
      // and the third are logged. A group without an entry counts from 0, so its first is logged
      // at once.
      this.lastNoMatchLog.set(groupId, Date.now())
      log(`keyword policy — no match for message from ${sender}`)
    }
    return false
  }

  private handOverGroup(event: QQEvent, isMentioned: boolean, kind: string, problem: string) {
    const { config, state, log } = this.options
    const { groupId, content } = event
    // The author is there, because both callers come through admitGroup, which turns away events
    // without one.
    const { id, userId, memberId, name } = event.author!
    const senderId = userId || id || memberId
    if (!senderId) return log(`${kind} dropped: no senderId for author`)
    const senderName = name || id || memberId || 'QQ User'
    // The prompt prefers the member id, while senderId prefers the user id. Mentions are allowed
    // unless the config holds exactly false, so a missing setting allows them.
    const prompt = prepareGroupMessage({
      content,
      senderName,
      senderOpenId: memberId || userId,
      isMentioned,
      allowMention: config.allowMention !== false,
      botOpenId: state.botOpenIdByGroup.get(groupId),
    })
    // Only the first word goes to the log: '/reset now' is logged as '/reset', without its
    // arguments.
    if (prompt.isCommand)
      log(`Slash cmd from ${logId(senderName)} (${logId(groupId)}): ${logId(prompt.text.split(/\s/, 1)[0])}`)
    // The question joins name and text, as in 'Ann: hello'; with an empty name it is just 'hello'.
    this.handOver(event, prompt, problem, {
      senderId,
      senderName,
      chatId: groupId,
      isGroup: true,
      isMentioned,
      isReplyToBot: isMentioned,
      question: [name, withoutMentions(content)].filter(Boolean).join(': '),
    })
  }

  /** Doesn't wait for the turn. */
  private handOver(
    { id, writtenAt }: QQEvent,
    { text, isCommand }: PromptText,
    problem: string,
    fields: Omit<ChannelEnvelope, 'channelName' | 'text'>,
  ) {
    const { channelName, state, deliver, apologize, log } = this.options
    // Must come before the delivery starts, so that even the first part of an answer finds this
    // message. Since the id is looked up at each send, a newer message in the chat becomes the one
    // answered, even in the middle of a turn. An event without an id leaves the earlier entry in
    // place.
    if (id) state.setReplyMsgId(fields.chatId, id)
    // An empty id adds no messageId field at all, and the prefix mark is set for ordinary text but
    // left off for commands.
    const envelope: ChannelEnvelope = {
      channelName,
      ...fields,
      ...(id && { messageId: id }),
      writtenAt,
      text,
      ...(!isCommand && { alreadyPrefixed: true }),
    }
    // Nobody awaits this promise, so its failure is caught here: it is logged, and the chat is
    // told through the apology.
    deliver(envelope).catch((error: unknown) => {
      log(`${problem}: ${errorLine(error, 200)}`)
      apologize(envelope)
    })
  }

  /** The platform may send a message again, and a mention as two kinds of event. */
  private isDuplicate(id: string): boolean {
    // Adding gives false for an id that is already known. Messages without an id skip the check,
    // or the second of them would pass for a repeat of the first.
    return id !== '' && !this.seenMessages.add(id)
  }
}
