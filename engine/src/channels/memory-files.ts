/*
 * Stores remembered facts as JSON, in a file for each channel with a list for each chat or thread.
 * Every change reads the whole file and writes it anew.
 */
import { isRecord } from '@lumet/core/is-record'
import { getChannelFile } from '@lumet/engine-channels/files/channel-files'
import { writePrivateFile } from '@lumet/engine-channels/files/private-files'
import type { ChannelMemoryStore, MemoryTarget } from '@lumet/engine-channels/memory/channel-memory'
import { readStoredJson } from '@lumet/shared/utils/stored-json'

const fileOf = ({ channelName }: MemoryTarget) => getChannelFile(channelName, '-memory.json')
/**
 * Chat "a" has the key ["a"] and its thread "b" has ["a","b"], so their facts stay apart. JSON
 * keeps ids with odd characters from running together. An empty thread id counts as none.
 */
const keyOf = ({ chatId, threadId }: MemoryTarget) => JSON.stringify(threadId ? [chatId, threadId] : [chatId])

/** The facts of a channel's chats. A damaged file fails: written over, it would be lost. */
function readFacts(target: MemoryTarget): Record<string, string[]> {
  return readStoredJson<Record<string, string[]>>(fileOf(target), isRecord) ?? {}
}

function replaceFacts(target: MemoryTarget, facts: Record<string, string[]>) {
  writePrivateFile(fileOf(target), JSON.stringify(facts, null, 2))
}

/** What people asked the bot to remember, one file a channel. */
export const channelMemoryFiles: ChannelMemoryStore = {
  async appendChannelMemory(target, fact) {
    // Nothing is awaited between reading and replacing, so two calls in this process cannot lose
    // each other's fact.
    const facts = readFacts(target)
    const key = keyOf(target)
    replaceFacts(target, { ...facts, [key]: [...(facts[key] ?? []), fact] })
  },
  async readChannelMemory(target) {
    return (readFacts(target)[keyOf(target)] ?? []).join('\n')
  },
  async clearChannelMemory(target) {
    const { [keyOf(target)]: own, ...others } = readFacts(target)
    // Without facts for this chat the file is left alone, and the answer says that nothing
    // changed.
    if (own) replaceFacts(target, others)
    return { changed: own !== undefined }
  },
}
