/** The chat that a fact was told in. */
export interface MemoryTarget {
  channelName: string
  chatId: string
  threadId?: string
}

/** Keeps what people ask the bot to remember. The host gives it. */
export interface ChannelMemoryStore {
  appendChannelMemory(target: MemoryTarget, fact: string): Promise<void>
  /** All facts as one text; empty when there are none. */
  readChannelMemory(target: MemoryTarget): Promise<string>
  clearChannelMemory(target: MemoryTarget): Promise<{ changed: boolean }>
}

/** Understands what the fixed phrases don't. The host gives it. */
export interface MemoryIntentClassifier {
  classifyChannelMemoryIntent(text: string): Promise<{ intent: string; confidence: number; memory?: string }>
}
