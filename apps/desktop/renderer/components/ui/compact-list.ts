import { atom } from 'jotai'
import { panelStackAtom, type PanelStackEntry } from '@/navigation/panel-stack'

const leftStackAtom = atom<PanelStackEntry[] | null>(null)

/** In a narrow window: the list is shown in place of the panel, until the window is sent somewhere again. */
export const isCompactListShownAtom = atom(
  (get) => get(panelStackAtom).length === 0 || get(leftStackAtom) === get(panelStackAtom),
  (get, set) => set(leftStackAtom, get(panelStackAtom)),
)
