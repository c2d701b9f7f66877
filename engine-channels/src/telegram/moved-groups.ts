import { isRecord } from '@lumet/core/is-record'
import { loadStoredJson, replaceStoredJson } from '@lumet/shared/utils/stored-json'
import { dirname } from 'node:path'
import type { GroupConfig } from '../channel-config'
import { getChannelFile } from '../files/channel-files'
import { makePrivateFolder } from '../files/private-files'

/**
 * A group that has grown into a supergroup has another id, which the settings don't know: what they say of the group
 * goes on to hold for it.
 */
export class MovedGroups {
  private readonly path: string
  /** The new ids by the old ones. */
  private readonly moved: Record<string, unknown>

  constructor(
    channelName: string,
    private readonly groups: Record<string, GroupConfig>,
  ) {
    this.path = getChannelFile(channelName, '-moved-groups.json')
    this.moved = loadStoredJson<Record<string, unknown>>(this.path, isRecord) ?? {}
    for (const [id, newId] of Object.entries(this.moved)) this.follow(id, String(newId))
  }

  /** As Telegram tells it. */
  note(id: string, newId: string): void {
    if (this.moved[id] === newId) return
    this.moved[id] = newId
    this.follow(id, newId)
    makePrivateFolder(dirname(this.path))
    replaceStoredJson(this.path, this.moved, isRecord, { mode: 0o600 })
  }

  private follow(id: string, newId: string): void {
    if (Object.hasOwn(this.groups, id)) this.groups[newId] ??= this.groups[id]!
  }
}
