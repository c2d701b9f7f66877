/*
 * Decides by the place of a message whether the bot answers it. `GroupGate` judges groups and
 * `DmGate` everything else; each lets through what is the other's to judge, so a message can be
 * put to both.
 */
import type { ChannelConfig, GroupConfig } from '../channel-config'
import type { ChannelEnvelope } from '../envelope'

export type GateResult =
  { allowed: true } | { allowed: false; reason: 'disabled' | 'not_allowlisted' | 'mention_required' }

const ALLOWED: GateResult = { allowed: true }

/** A group's own settings, or those of all other groups; never a mix of both. */
export function findGroupConfig(
  groups: Record<string, GroupConfig>,
  chatId: string,
): GroupConfig | undefined {
  // `hasOwn` keeps a chat id such as "constructor" from finding something every object inherits.
  return Object.hasOwn(groups, chatId) ? groups[chatId] : groups['*']
}

/** In which groups the bot answers, and to what. */
export class GroupGate {
  constructor(
    private readonly policy: ChannelConfig['groupPolicy'] = 'disabled',
    private readonly groups: Record<string, GroupConfig> = {},
  ) {}

  check(envelope: Pick<ChannelEnvelope, 'isGroup' | 'chatId' | 'isMentioned' | 'isReplyToBot'>): GateResult {
    if (!envelope.isGroup) return ALLOWED
    if (this.policy === 'disabled') return { allowed: false, reason: 'disabled' }
    // The "*" entry gives settings but admits nobody: under this policy a group must be listed by
    // its own id.
    if (this.policy === 'allowlist' && !Object.hasOwn(this.groups, envelope.chatId))
      return { allowed: false, reason: 'not_allowlisted' }
    // Only an explicit false lifts the need for a mention. A group without settings, or with an
    // own entry that leaves this out, still needs one or a reply to the bot.
    const needsMention = findGroupConfig(this.groups, envelope.chatId)?.requireMention !== false
    return needsMention && !envelope.isMentioned && !envelope.isReplyToBot
      ? { allowed: false, reason: 'mention_required' }
      : ALLOWED
  }
}

/** Whether the bot answers outside groups. */
export class DmGate {
  constructor(private readonly policy: ChannelConfig['dmPolicy'] = 'open') {}

  check({ isGroup }: Pick<ChannelEnvelope, 'isGroup'>): GateResult {
    return !isGroup && this.policy === 'disabled' ? { allowed: false, reason: 'disabled' } : ALLOWED
  }
}
