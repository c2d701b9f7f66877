import { isRecord } from '@lumet/core/is-record'
import { loadStoredJson, replaceStoredJson } from '@lumet/shared/utils/stored-json'
import { dirname } from 'node:path'
import type { GroupConfig } from '../channel-config'
import { getChannelFile } from '../files/channel-files'
import { makePrivateFolder } from '../files/private-files'

/**
 * A group that grows into a supergroup gets another id. Here it keeps the old one, which the settings, its conversations,
 * schedules and open questions know.
 */
export class MovedGroups {
  private readonly path: string
  /** The new ids by the old ones. */
  private readonly newIds: Record<string, unknown>

  constructor(
    channelName: string,
    private readonly groups: Record<string, GroupConfig>,
  ) {
    this.path = getChannelFile(channelName, '-moved-groups.json')
    this.newIds = loadStoredJson<Record<string, unknown>>(this.path, isRecord) ?? {}
  }

  /** As Telegram tells it. */
  note(id: string, newId: string): void {
    this.newIds[id] = newId
    try {
      makePrivateFolder(dirname(this.path))
      replaceStoredJson(this.path, this.newIds, isRecord, { mode: 0o600 })
    } catch {
      // Then the next run learns it from what it sends.
    }
  }

  /** Under which id the chat is known here. */
  toOwnId(chatId: string): string {
    // Somebody may have entered the new one since.
    if (Object.hasOwn(this.groups, chatId)) return chatId
    return Object.keys(this.newIds).find((id) => this.newIds[id] === chatId) ?? chatId
  }

  /** Where Telegram has the chat now. */
  toTelegramId(chatId: string): string {
    return Object.hasOwn(this.newIds, chatId) ? String(this.newIds[chatId]) : chatId
  }
}
