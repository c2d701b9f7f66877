/*
 * Joins the pet settings of one jotai store with what the main process has saved. The first
 * component to mount under a store starts the one read, and all that use the hook then share the
 * same atom. A change shows in the atom at once and is saved afterwards; if the saving fails, the
 * old value comes back with a notice. Pets and the selected pet are worked out from the atom, not
 * stored.
 */
import { normalizePetSize } from '@lumet/shared/config/appearance/pet-size'
import { useStore, useAtomValue } from 'jotai'
import { useEffect, useMemo } from 'react'
import { petSettingsAtom, type PetSettings } from '@/atoms/pet'
import { mergeCustomPets, resolvePet, type PetDescriptor } from '@/lib/pet/pets'
import { sayWhyNot } from '@/operations/say-why-not'

type Store = ReturnType<typeof useStore>

export interface PetCompanion extends PetSettings {
  /** The built-in one and the user's own. */
  pets: PetDescriptor[]
  selectedPet: PetDescriptor
  setSelectedPetId: (id: string) => void
  setPetEnabled: (isEnabled: boolean) => void
  setPetSize: (size: number) => void
  refreshCustomPets: () => Promise<void>
}

const begun = new WeakSet<Store>()

/** The pet as the user has set it, the same for all parts of the window. */
export function usePetCompanion(): PetCompanion {
  const store = useStore()
  const settings = useAtomValue(petSettingsAtom)
  useEffect(() => {
    // Held by store and not by component, so a second user of the hook, or a later mount, does not
    // read everything again.
    if (!begun.has(store)) void load(store)
    begun.add(store)
    return window.desktopApi?.onPetEnabledChanged((petEnabled) => assign(store, { petEnabled }))
  }, [store])

  const operations = useMemo(() => {
    const api = window.desktopApi
    const change = async (changes: Partial<PetSettings>, save: () => Promise<void>) => {
      const before = store.get(petSettingsAtom)
      assign(store, changes)
      try {
        await save()
      } catch (error) {
        // Another change may have come meanwhile.
        const names = Object.keys(changes) as (keyof PetSettings)[]
        // Puts back the changed fields alone: if saving petSize fails after petEnabled was
        // switched, the switch stays.
        assign(store, Object.fromEntries(names.map((name) => [name, before[name]])))
        sayWhyNot(error, 'toast.settingNotSaved')
      }
    }
    return {
      setSelectedPetId: (selectedPetId: string) =>
        void change({ selectedPetId }, () => api.setSelectedPetId(selectedPetId)),
      setPetEnabled: (petEnabled: boolean) =>
        void change({ petEnabled }, () => api.setPetEnabled(petEnabled)),
      setPetSize: (size: number) => {
        // Brought into form before both uses, so that the atom and the saved value agree.
        const petSize = normalizePetSize(size)
        void change({ petSize }, () => api.setPetSize(petSize))
      },
      refreshCustomPets: async () => assign(store, { customPets: await api.loadCustomPets() }),
    }
  }, [store])

  const pets = useMemo(() => mergeCustomPets(settings.customPets), [settings.customPets])
  return { ...settings, pets, selectedPet: resolvePet(settings.selectedPetId, pets), ...operations }
}

function assign(store: Store, changes: Partial<PetSettings>): void {
  store.set(petSettingsAtom, (settings) => ({ ...settings, ...changes }))
}

async function load(store: Store): Promise<void> {
  const api = window.desktopApi
  try {
    const [selectedPetId, petEnabled, size, customPets] = await Promise.all([
      api.getSelectedPetId(),
      api.getPetEnabled(),
      api.getPetSize(),
      api.loadCustomPets(),
    ])
    const petSize = normalizePetSize(size)
    // Without a saved id the field is left out, and the atom keeps the id it has.
    assign(store, { ...(selectedPetId && { selectedPetId }), petEnabled, petSize, customPets })
  } catch (error) {
    console.warn('The settings of the pet could not be read:', error)
  }
  // Set after a failed read too, so that whoever waits for it goes on with the values already in
  // the atom.
  assign(store, { isLoaded: true })
}
