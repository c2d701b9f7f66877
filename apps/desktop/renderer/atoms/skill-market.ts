import { atom } from 'jotai'

/** Ids of market skills that are being installed, from whichever screen. */
export const installingSkillsAtom = atom<ReadonlySet<string>>(new Set<string>())
