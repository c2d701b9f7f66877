/*
 * Keeps the messaging config of one workspace in `config.json` and gives callers a well-formed
 * value whatever the file holds. The constructor first copies a file over from an older folder and
 * then opens the store, so that the copy is in place for the first read. `update` merges changes
 * into the stored value, and `get` hands out a fresh object.
 */
import { isRecord } from '@lumet/core/is-record'
import type { MessagingConfig } from '@lumet/shared/protocol/contracts/messaging'
import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { HeldJson } from '@lumet/shared/utils/held-json'
import { join } from 'node:path'
import { copyForward } from '../copy-forward'
import { SILENT_LOGGER, type MessagingLogger } from '../messaging-logger'

/** Whether a workspace uses messaging, and which platforms are set up. */
export class ConfigStore {
  private readonly file: HeldJson<MessagingConfig>

  constructor(folder: string, olderFolder?: string, log: MessagingLogger = SILENT_LOGGER) {
    copyForward('config.json', olderFolder, folder, {
      onCopied: (files) =>
        log.info('messaging config migrated from legacy location', { event: 'config_migrated', ...files }),
      onFailed: (failure) =>
        log.error('messaging config migration failed', { event: 'config_migration_failed', ...failure }),
    })
    const path = join(folder, 'config.json')
    this.file = new HeldJson<MessagingConfig>({
      path,
      isUsable: isRecord,
      keepsCopy: true,
      // Only a literal true switches messaging on: a stored "yes" or 1 reads as false. Platforms
      // that aren't a record become an empty one.
      parse: (stored) => {
        const { enabled, platforms } = isRecord(stored) ? stored : {}
        return { enabled: enabled === true, platforms: isRecord(platforms) ? platforms : {} }
      },
      onUnreadable: (error) =>
        log.error('failed to load messaging config', { event: 'config_load_failed', filePath: path, error }),
    })
  }

  get(): MessagingConfig {
    const config = this.file.get()
    return { ...config, platforms: { ...config.platforms } }
  }

  isReadable(): boolean {
    return this.file.isReadable()
  }

  /** The entry of a platform is replaced as a whole. Raises when it can't be stored. */
  update(changes: Partial<MessagingConfig>): MessagingConfig {
    // `??` lets an explicit false through, while a field left out keeps its stored value. A change
    // to telegram alone leaves whatsapp as it was.
    this.file.change(({ enabled, platforms }) => ({
      enabled: changes.enabled ?? enabled,
      platforms: { ...platforms, ...changes.platforms },
    }))
    return this.get()
  }
}

export function isPlatformConfigured(
  { enabled, platforms }: MessagingConfig,
  platform: MessagingPlatform,
): boolean {
  // Both switches must be on: a platform enabled in a disabled workspace doesn't count.
  return enabled && platforms[platform]?.enabled === true
}
