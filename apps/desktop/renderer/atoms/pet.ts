import { DEFAULT_PET_SIZE } from '@lumet/shared/config/appearance/pet-size'
import type { CustomPetEntry } from '@lumet/shared/protocol/app-requests'
import { atom } from 'jotai'
import { DEFAULT_PET_ID } from '@/lib/pet/pets'

/** Shared by all that shows or sets the pet in this window. */
export interface PetSettings {
  selectedPetId: string
  petEnabled: boolean
  petSize: number
  customPets: CustomPetEntry[]
  isLoaded: boolean
}

export const petSettingsAtom = atom<PetSettings>({
  selectedPetId: DEFAULT_PET_ID,
  petEnabled: false,
  petSize: DEFAULT_PET_SIZE,
  customPets: [],
  isLoaded: false,
})
