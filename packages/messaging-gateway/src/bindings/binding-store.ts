import { isRecord } from '@lumet/core/is-record'
import type { MessagingBinding, MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { readJsonFileSync } from '@lumet/shared/utils/json-files'
import { replaceJsonFileSync } from '@lumet/shared/utils/replaceable-json-file'
import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync } from 'node:fs'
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

/** Which chat talks to which session, for one workspace. Nobody else touches its file, and nothing here ever fails. */
export class BindingStore {
  private bindings: StoredBinding[] = []
  private readonly filePath: string
  private changed: () => void = () => {}

  constructor(
    private readonly folder: string,
    olderFolder?: string,
    private readonly log: MessagingLogger = SILENT_LOGGER,
  ) {
    this.filePath = join(folder, 'bindings.json')
    copyForward('bindings.json', olderFolder, folder, {
      onCopied: (files) =>
        log.info('bindings migrated from legacy location', { event: 'bindings_migrated', ...files }),
      onFailed: (failure) =>
        log.error('binding migration failed', { event: 'bindings_migration_failed', ...failure }),
    })
    this.load()
  }

  /** One listener, called after every change that was stored. */
  onChange(listener: () => void): void {
    this.changed = listener
  }

  findByChannel(platform: MessagingPlatform, channelId: string): StoredBinding | undefined {
    return this.bindings.find((binding) => binding.enabled && isOfChat(binding, platform, channelId))
  }

  findBySession(sessionId: string): StoredBinding[] {
    return this.bindings.filter((binding) => binding.enabled && binding.sessionId === sessionId)
  }

  getAll(): StoredBinding[] {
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
    this.bindings = this.bindings.filter((other) => !isOfChat(other, platform, channelId))
    this.bindings.push(binding)
    this.save()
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

  /** The session goes by another id now. */
  renameSession(oldId: string, newId: string): void {
    const moved = this.bindings.filter(({ sessionId }) => sessionId === oldId)
    if (moved.length === 0) return
    for (const binding of moved) binding.sessionId = newId
    this.save()
  }

  private remove(isRemoved: (binding: StoredBinding) => boolean): StoredBinding[] {
    const removed = this.bindings.filter(isRemoved)
    if (removed.length === 0) return removed
    this.bindings = this.bindings.filter((binding) => !removed.includes(binding))
    this.save()
    return removed
  }

  private load(): void {
    const { filePath } = this
    if (!existsSync(filePath)) return
    try {
      const stored = readJsonFileSync(filePath)
      if (Array.isArray(stored)) this.bindings = stored.flatMap((entry) => normalizeBinding(entry) ?? [])
    } catch (error) {
      const meta = { event: 'bindings_load_failed', filePath, error }
      this.log.error('failed to load bindings store; resetting to empty', meta)
    }
  }

  private save(): void {
    const { filePath, folder } = this
    try {
      mkdirSync(folder, { recursive: true })
      replaceJsonFileSync(filePath, this.bindings, Array.isArray)
    } catch (error) {
      this.log.error('failed to save bindings store', { event: 'bindings_save_failed', filePath, error })
      return
    }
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
