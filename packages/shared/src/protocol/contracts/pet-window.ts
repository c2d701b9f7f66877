import { localCall, localPush } from '../contract'

export interface PetPlace {
  x: number
  y: number
  width: number
  height: number
}

/** The pet's window belongs to the page of one of the app's windows. */
export const PET_WINDOW = {
  setPetWindowEnabled: localCall<(enabled: boolean) => Promise<void>>('window:petSetEnabled'),
  /** Whether this page is the one to show the pet, and where its lower right corner was. */
  onPetWindowWanted: localPush<[isWanted: boolean, corner?: { x: number; y: number }]>('window:petWanted'),
  placePetWindow: localCall<(place: PetPlace) => Promise<void>>('window:petPlace'),
  /** The user has closed it, unless the pet has moved to another page. */
  petWindowClosed: localCall<() => Promise<void>>('window:petClosed'),
  petFocusSession: localCall<(sessionId: string) => Promise<void>>('window:petFocusSession'),
}
