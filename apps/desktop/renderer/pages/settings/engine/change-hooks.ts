import type { OrvanHookEntry, OrvanSettingsScope } from '@lumet/shared/dadud/core/engine-settings-types'
import { normalizeOrvanSettingsSnapshot } from '@/lib/orvan-settings-snapshot'
import { draftToHook, type HookDraft } from './hook-draft'

type Api = Pick<typeof window.desktopApi, 'getOrvanCoreSettings' | 'setOrvanHook' | 'removeOrvanHook'>

interface Place {
  scope: OrvanSettingsScope
  event: string
  index: number
}

/**
 * Where the hook stands by now. The engine knows hooks by their place alone, and that changes when another window or
 * an editor removes one.
 */
async function findHook(api: Api, { scope, event, index, hook }: OrvanHookEntry): Promise<Place> {
  if (scope === 'extension') throw new Error('Hooks of extensions cannot be changed here')
  const content = JSON.stringify(hook)
  const entries = normalizeOrvanSettingsSnapshot(await api.getOrvanCoreSettings())?.[scope].hooks ?? []
  const same = entries.filter((entry) => entry.event === event && JSON.stringify(entry.hook) === content)
  const found = same.find((entry) => entry.index === index) ?? same[0]
  if (!found) throw new Error('This hook has changed meanwhile. Refresh the page and try again.')
  return { scope, event, index: found.index }
}

export async function removeHook(api: Api, entry: OrvanHookEntry): Promise<unknown> {
  const { scope, event, index } = await findHook(api, entry)
  return api.removeOrvanHook(scope, event, index)
}

/** A hook that moves to another level or event is added there before it goes from its old place. */
export async function saveHook(api: Api, draft: HookDraft, edited?: OrvanHookEntry): Promise<unknown> {
  const hook = draftToHook(draft, edited)
  const place = edited && (await findHook(api, edited))
  const stays = place?.scope === draft.scope && place.event === draft.event
  const answer = await api.setOrvanHook(draft.scope, draft.event, stays ? place.index : undefined, hook)
  return edited && !stays ? removeHook(api, edited) : answer
}
