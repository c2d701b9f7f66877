import type { ChannelBase } from '../base/channel-base'
import { channelBoundaryPrompt, shouldPrependChannelBoundaryPrompt } from '../base/identity'
import { formatChannelMemoryContext } from '../memory/memory-context'
import { channelMemoryTarget } from '../memory/handle-memory-intent'
import { errorLine, logChannel, logId } from '../text/channel-log'

/**
 * What stands before the first message of a session. When the memory can't be read, the rest is given, and the next
 * turn tries again.
 */
export async function readSessionContext(
  channel: ChannelBase,
  sessionId: string,
  place: { chatId: string; threadId?: string },
  occasion = '',
): Promise<{ pieces: string[]; isComplete: boolean }> {
  const { config, channelMemory, identity, memoryScope } = channel
  const pieces: string[] = []
  let isComplete = true
  if (channelMemory && config.memory?.inject !== false) {
    try {
      const memory = (await channelMemory.readChannelMemory(channelMemoryTarget(channel, place))).trim()
      if (memory !== '') pieces.push(formatChannelMemoryContext(memory))
    } catch (error) {
      logChannel(
        channel,
        `channel memory read failed for ${occasion}chat ${logId(place.chatId)}: ${errorLine(error, 200)}`,
      )
      channel.instructedSessions.delete(sessionId)
      isComplete = false
    }
  }
  if (config.instructions) pieces.push(config.instructions)
  if (shouldPrependChannelBoundaryPrompt(config)) pieces.push(channelBoundaryPrompt(identity, memoryScope))
  return { pieces, isComplete }
}
