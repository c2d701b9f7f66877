import type { TokenUsage } from './session-types'

export const EMPTY_TOKEN_USAGE: Readonly<TokenUsage> = Object.freeze({
  inputTokens: 0,
  outputTokens: 0,
  totalTokens: 0,
  contextTokens: 0,
  costUsd: 0,
})

/** For another model, whose context may be far smaller. What the chat holds is still about the same. */
export function withoutContextWindow(usage: TokenUsage | undefined): TokenUsage | undefined {
  return usage && { ...usage, contextWindow: undefined }
}
