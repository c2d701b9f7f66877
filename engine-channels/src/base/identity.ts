import type { ChannelConfig } from '../channel-config'
import { sanitizeQuotedText } from '../text/sanitize-text'

export interface ChannelIdentity {
  id: string
  displayName: string
  description?: string
}

export interface MemoryScope {
  namespace: string
  mode: string
}

export function resolveIdentity(name: string, { identity }: ChannelConfig): ChannelIdentity {
  const id = identity?.id || name
  return {
    id,
    displayName: identity?.displayName || id,
    ...(identity?.description && { description: identity.description }),
  }
}

export function resolveMemoryScope(name: string, { memory }: ChannelConfig): MemoryScope {
  return { namespace: memory?.namespace || name, mode: memory?.mode || 'chat' }
}

/** Only a channel that was given a name or a scope of its own tells the agent of them. */
export function shouldPrependChannelBoundaryPrompt({ identity, memory }: ChannelConfig): boolean {
  return identity !== undefined || memory?.namespace !== undefined || memory?.mode !== undefined
}

/** Tells the agent who it is here, and that other chats' affairs stay there. */
export function channelBoundaryPrompt(identity: ChannelIdentity, scope: MemoryScope): string {
  return [
    'Channel identity:',
    `- id: ${sanitizeQuotedText(identity.id, 128)}`,
    `- display name: ${sanitizeQuotedText(identity.displayName, 128)}`,
    ...(identity.description ? [`- description: ${sanitizeQuotedText(identity.description, 256)}`] : []),
    '',
    'Memory scope:',
    `- namespace: ${sanitizeQuotedText(scope.namespace, 128)}`,
    `- mode: ${scope.mode}`,
    '- data from other channels must not be shared.',
  ].join('\n')
}
