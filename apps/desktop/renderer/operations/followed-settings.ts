import { notificationsEnabledAtom, richToolDescriptionsAtom } from '@/atoms/window-state'
import { announceSettingsChange, onSettingsChange } from '@/lib/settings-changes'
import type { Root } from './root'

export async function readNotificationsEnabled({ api, store }: Root): Promise<void> {
  store.set(notificationsEnabledAtom, await api.getNotificationsEnabled())
}

export async function readToolDescriptions({ api, store }: Root): Promise<void> {
  store.set(richToolDescriptionsAtom, await api.getRichToolDescriptions())
}

/** The chats take up at once what the settings change in this window or another. Gives back its undo. */
export function followSettings(root: Root): () => void {
  const follow = (read: (root: Root) => Promise<void>) => () =>
    void read(root).catch((error: unknown) => console.warn('[App] Failed to follow the settings:', error))
  const undos = [
    onSettingsChange('notifications', follow(readNotificationsEnabled)),
    onSettingsChange('toolDescriptions', follow(readToolDescriptions)),
    // A colleague on another machine, whose rules and entries an open page would else not show.
    root.api.onOrvanSettingsChanged(() => announceSettingsChange('page')),
  ]
  return () => undos.forEach((undo) => undo())
}
