/*
 * Keeps the list of chat bindings of one workspace in `bindings.json` and answers which session
 * serves a chat. Reads go through the `bindings` getter, and writes through `change`, which stores
 * the new list first and then calls the one listener. Stored entries pass through
 * `normalizeBinding` when the file is parsed, so the rest of the class can rely on complete
 * bindings with a full config. A chat, meaning a platform and a channel id together, has one
 * binding at most after `bind`, while a session may have many.
 */
import { isRecord } from '@lumet/core/is-record'
import type { MessagingBinding, MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { HeldJson } from '@lumet/shared/utils/held-json'
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { copyForward } from '../copy-forward'
import { SILENT_LOGGER, type MessagingLogger } from '../messaging-logger'
import { normalizeBindingConfig, type BindingConfig } from './binding-config'

export interface StoredBinding extends MessagingBinding {
  config: BindingConfig
}

export interface NewBinding {
  workspaceId: string
  sessionId: string
  platform: MessagingPlatform
  channelId: string
  channelName?: string
  config?: Partial<BindingConfig>
}

/** Which chat talks to which session, for one workspace. Nobody else touches its file. Changes raise when they can't be stored. */
export class BindingStore {
  private readonly file: HeldJson<StoredBinding[]>
  private changed: () => void = () => {}

  constructor(
    folder: string,
    olderFolder?: string,
    private readonly log: MessagingLogger = SILENT_LOGGER,
  ) {
    // Has to run before the file is first written: the copy is made only while the new folder has
    // no such file, so an early write would leave the older bindings behind.
    copyForward('bindings.json', olderFolder, folder, {
      onCopied: (files) =>
        log.info('bindings migrated from legacy location', { event: 'bindings_migrated', ...files }),
      onFailed: (failure) =>
        log.error('binding migration failed', { event: 'bindings_migration_failed', ...failure }),
    })
    const path = join(folder, 'bindings.json')
    this.file = new HeldJson<StoredBinding[]>({
      path,
      isUsable: Array.isArray,
      keepsCopy: true,
      // An entry that can't be used becomes an empty list, which `flatMap` drops; content that is
      // no list at all gives no bindings.
      parse: (stored) =>
        Array.isArray(stored) ? stored.flatMap((entry) => normalizeBinding(entry) ?? []) : [],
      onUnreadable: (error) =>
        log.error('failed to load bindings store', { event: 'bindings_load_failed', filePath: path, error }),
    })
  }

  private get bindings(): StoredBinding[] {
    return this.file.get()
  }

  /** One listener, called after every change that was stored. */
  onChange(listener: () => void): void {
    this.changed = listener
  }

  findByChannel(platform: MessagingPlatform, channelId: string): StoredBinding | undefined {
    // A disabled binding counts as none here, though it stays in the file and in `getAll`.
    return this.bindings.find((binding) => binding.enabled && isOfChat(binding, platform, channelId))
  }

  findBySession(sessionId: string): StoredBinding[] {
    return this.bindings.filter((binding) => binding.enabled && binding.sessionId === sessionId)
  }

  getAll(): StoredBinding[] {
    // The list is a copy, so callers may sort or cut it, but the bindings in it are the store's
    // own objects.
    return [...this.bindings]
  }

  /** A chat that is bound already moves to the new session. */
  bind({ config, ...chat }: NewBinding): StoredBinding {
    const { workspaceId, sessionId, platform, channelId, channelName } = chat
    const binding: StoredBinding = {
      id: randomUUID(),
      ...chat,
      enabled: true,
      createdAt: Date.now(),
      config: normalizeBindingConfig(platform, config),
    }
    // Removal and addition are one change, so the chat is never stored as unbound in between. A
    // disabled binding of the chat goes, too, and binding to the same session again still gives a
    // new id.
    this.change((bindings) => [...bindings.filter((other) => !isOfChat(other, platform, channelId)), binding])
    const ids = { workspaceId, sessionId, platform, channelId, bindingId: binding.id, channelName }
    this.log.info('binding created', { event: 'binding_created', ...ids })
    return binding
  }

  unbind(platform: MessagingPlatform, channelId: string): boolean {
    const removed = this.remove((binding) => isOfChat(binding, platform, channelId))
    if (removed.length > 0) {
      this.log.info('binding removed by channel', { event: 'binding_removed', platform, channelId })
    }
    return removed.length > 0
  }

  unbindById(bindingId: string): boolean {
    const [removed] = this.remove(({ id }) => id === bindingId)
    if (!removed) return false
    const { workspaceId, sessionId, platform, channelId } = removed
    const ids = { bindingId, workspaceId, sessionId, platform, channelId }
    this.log.info('binding removed by id', { event: 'binding_removed', ...ids })
    return true
  }

  /** Gives the number removed. */
  unbindSession(sessionId: string, platform?: MessagingPlatform): number {
    // Without a platform, the session's chats on every platform go.
    const removed = this.remove(
      (binding) => binding.sessionId === sessionId && (!platform || binding.platform === platform),
    )
    if (removed.length > 0) {
      this.log.info('bindings removed by session', {
        event: 'binding_removed',
        sessionId,
        platform,
        removedCount: removed.length,
        bindingIds: removed.map(({ id }) => id),
      })
    }
    return removed.length
  }

  /** The session goes by another id now. Never fails: it is found by its old id, too. */
  renameSession(oldId: string, newId: string): void {
    // Nothing is written or reported when no chat has the old id.
    if (!this.bindings.some(({ sessionId }) => sessionId === oldId)) return
    const rename = (binding: StoredBinding): StoredBinding =>
      binding.sessionId === oldId ? { ...binding, sessionId: newId } : binding
    try {
      this.change((bindings) => bindings.map(rename))
    } catch (error) {
      this.log.error('failed to save bindings store', { event: 'bindings_save_failed', error })
    }
  }

  private remove(isRemoved: (binding: StoredBinding) => boolean): StoredBinding[] {
    const removed = this.bindings.filter(isRemoved)
    if (removed.length === 0) return removed
    // Compares by identity, not by id, so the list handed in must hold the same objects that the
    // getter gave.
    this.change((bindings) => bindings.filter((binding) => !removed.includes(binding)))
    return removed
  }

  private change(next: (bindings: StoredBinding[]) => StoredBinding[]): void {
    // Storing comes first: when it raises, the listener isn't called and the error reaches the
    // caller.
    this.file.change(next)
    this.changed()
  }
}

function isOfChat(binding: StoredBinding, platform: MessagingPlatform, channelId: string): boolean {
  return binding.platform === platform && binding.channelId === channelId
}

/** A damaged entry costs only itself. */
function normalizeBinding(entry: unknown): StoredBinding | undefined {
  if (!isRecord(entry)) return undefined
  const { id, workspaceId, sessionId, platform, channelId, channelName, enabled, createdAt, config } = entry
  if (platform !== 'telegram' && platform !== 'whatsapp') return undefined
  if (typeof sessionId !== 'string' || typeof channelId !== 'string') return undefined
  // Only the platform, session id and channel id are indispensable. A missing id is made up, a
  // missing time becomes 0, and an entry without `enabled` counts as enabled, since only an
  // explicit `false` turns it off.
  return {
    id: typeof id === 'string' ? id : randomUUID(),
    workspaceId: String(workspaceId),
    sessionId,
    platform,
    channelId,
    ...(typeof channelName === 'string' && { channelName }),
    enabled: enabled !== false,
    createdAt: typeof createdAt === 'number' ? createdAt : 0,
    config: normalizeBindingConfig(platform, isRecord(config) ? config : undefined),
  }
}
