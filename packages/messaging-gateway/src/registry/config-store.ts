import { isRecord } from '@lumet/core/is-record'
import type { MessagingConfig } from '@lumet/shared/protocol/contracts/messaging'
import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { readJsonFileSync } from '@lumet/shared/utils/json-files'
import { replaceJsonFileSync } from '@lumet/shared/utils/replaceable-json-file'
import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { copyForward } from '../copy-forward'
import { SILENT_LOGGER, type MessagingLogger } from '../messaging-logger'

/** Whether a workspace uses messaging, and which platforms are set up. Never fails: the memory holds what can't be stored. */
export class ConfigStore {
  private config: MessagingConfig = { enabled: false, platforms: {} }
  private readonly filePath: string

  constructor(
    private readonly folder: string,
    olderFolder?: string,
    private readonly log: MessagingLogger = SILENT_LOGGER,
  ) {
    this.filePath = join(folder, 'config.json')
    copyForward('config.json', olderFolder, folder, {
      onCopied: (files) =>
        log.info('messaging config migrated from legacy location', { event: 'config_migrated', ...files }),
      onFailed: (failure) =>
        log.error('messaging config migration failed', { event: 'config_migration_failed', ...failure }),
    })
    this.load()
  }

  get(): MessagingConfig {
    return { ...this.config, platforms: { ...this.config.platforms } }
  }

  /** The entry of a platform is replaced as a whole. */
  update({ enabled = this.config.enabled, platforms }: Partial<MessagingConfig>): MessagingConfig {
    this.config = { enabled, platforms: { ...this.config.platforms, ...platforms } }
    const { filePath } = this
    try {
      mkdirSync(this.folder, { recursive: true })
      replaceJsonFileSync(filePath, this.config, isRecord)
    } catch (error) {
      this.log.error('failed to save messaging config', { event: 'config_save_failed', filePath, error })
    }
    return this.get()
  }

  private load(): void {
    const { filePath } = this
    if (!existsSync(filePath)) return
    try {
      const stored = readJsonFileSync(filePath)
      if (!isRecord(stored)) return
      const { enabled, platforms } = stored
      this.config = {
        enabled: enabled === true,
        platforms: isRecord(platforms) ? platforms : {},
      }
    } catch (error) {
      this.log.error('failed to load messaging config', { event: 'config_load_failed', filePath, error })
    }
  }
}

export function isPlatformConfigured(
  { enabled, platforms }: MessagingConfig,
  platform: MessagingPlatform,
): boolean {
  return enabled && platforms[platform]?.enabled === true
}
