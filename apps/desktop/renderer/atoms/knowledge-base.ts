import { atom } from 'jotai'

/** The base that the page of knowledge bases shows; empty when there is none. */
export const selectedKbBaseIdAtom = atom('')

/** Whoever changes what knowledge bases hold raises it; whoever shows them loads them again. */
export const kbReloadTickAtom = atom(0)
