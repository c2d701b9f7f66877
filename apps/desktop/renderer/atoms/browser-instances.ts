import type { BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'
import { atom } from 'jotai'

/** Links of the chats open there. */
export const DEFAULT_DOCKED_BROWSER_INSTANCE_ID = 'built-in-browser'

const instancesAtom = atom<BrowserInstanceInfo[]>([])
/** News of a page may still arrive after that of its end. */
const removedIds = new Set<string>()

/** In the order in which they were opened. */
export const browserInstancesAtom = atom((get) => get(instancesAtom))

/** The one that stands beside this window's chats. */
export const dockedBrowserAtom = atom((get) =>
  get(instancesAtom).find(
    ({ presentation, isVisible, isDockedHere }) => presentation === 'docked' && isVisible && isDockedHere,
  ),
)

/** The one that the user worked with last. */
export const activeBrowserInstanceIdAtom = atom<string | null>(null)

export const setBrowserInstancesAtom = atom(null, (_get, set, instances: BrowserInstanceInfo[]) => {
  for (const { id } of instances) removedIds.delete(id)
  set(instancesAtom, instances)
})

export const updateBrowserInstanceAtom = atom(null, (get, set, instance: BrowserInstanceInfo) => {
  const { id } = instance
  if (id === DEFAULT_DOCKED_BROWSER_INSTANCE_ID) removedIds.delete(id)
  if (removedIds.has(id)) return
  const present = get(instancesAtom)
  const isKnown = present.some((each) => each.id === id)
  set(
    instancesAtom,
    isKnown ? present.map((each) => (each.id === id ? instance : each)) : [...present, instance],
  )
})

export const removeBrowserInstanceAtom = atom(null, (get, set, id: string) => {
  removedIds.add(id)
  set(
    instancesAtom,
    get(instancesAtom).filter((each) => each.id !== id),
  )
})
