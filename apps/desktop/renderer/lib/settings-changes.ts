/**
 * What composers and chats follow while a settings page changes it, in this window or another; `page` is anything that
 * a settings page shows.
 */
export type FollowedSettings = 'page' | 'input' | 'notifications' | 'toolDescriptions' | 'workspace'

const CHANNEL = 'settings-changes'

export function announceSettingsChange(settings: FollowedSettings): void {
  const channel = new BroadcastChannel(CHANNEL)
  channel.postMessage(settings)
  channel.close()
}

/** Gives back its undo. */
export function onSettingsChange(settings: FollowedSettings, callback: () => void): () => void {
  const channel = new BroadcastChannel(CHANNEL)
  channel.onmessage = ({ data }) => {
    if (data === settings) callback()
  }
  return () => channel.close()
}
