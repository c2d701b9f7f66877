import type { CustomPetEntry } from '@lumet/shared/protocol/app-requests'
import orvanSpritesheet from '@/assets/pets/orvan-spritesheet.webp'

export interface PetDescriptor {
  id: string
  displayName: string
  description: string
  /** All frames of all states in one picture. */
  spritesheetUrl: string
  custom?: true
}

export const DEFAULT_PET_ID = 'orvan'

const ORVAN: PetDescriptor = {
  id: DEFAULT_PET_ID,
  displayName: 'Orvan',
  description: 'Your Orvan capybara companion.',
  spritesheetUrl: orvanSpritesheet,
}

/** The built-in pet, and the user's own behind it, which never take its place. */
export function mergeCustomPets(entries: CustomPetEntry[]): PetDescriptor[] {
  const custom = entries
    .filter(({ id }) => id && id !== DEFAULT_PET_ID)
    .map(({ id, displayName, description, spritesheetDataUrl }) => ({
      id,
      displayName: displayName || id,
      description,
      spritesheetUrl: spritesheetDataUrl,
      custom: true as const,
    }))
  return [ORVAN, ...custom]
}

/** A pet that is gone makes way for the built-in one. */
export function resolvePet(id: string, pets: PetDescriptor[]): PetDescriptor {
  return pets.find((pet) => pet.id === id) ?? ORVAN
}
