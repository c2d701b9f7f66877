import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { usePetCompanion } from '@/hooks/use-pet-companion'
import { createPetWindow } from '@/lib/pet/create-pet-window'
import { DesktopPet } from './DesktopPet'
import type { Corner } from './use-pet-place'

interface Opened {
  view: Window
  corner?: Corner
}

/** Shows the pet in a window of its own, if this is the window whose page the app has chosen for that. */
export function PetWindow() {
  const { isLoaded, petEnabled, selectedPetId } = usePetCompanion()
  const [opened, setOpened] = useState<Opened>()
  useEffect(() => followWishes(setOpened), [])
  useEffect(() => {
    if (!isLoaded) return
    window.desktopApi.setPetWindowEnabled(petEnabled).catch((error: unknown) => {
      console.warn('The pet has no window:', error)
    })
  }, [isLoaded, petEnabled, selectedPetId])
  return opened && createPortal(<DesktopPet {...opened} />, opened.view.document.body)
}

function followWishes(onChange: (opened?: Opened) => void): () => void {
  const api = window.desktopApi
  let opening: Promise<Window> | undefined
  const close = () => {
    const closing = opening
    opening = undefined
    onChange()
    closing?.then(
      (view) => view.close(),
      () => {},
    )
  }
  const open = async (corner?: Corner) => {
    const own = createPetWindow()
    opening = own
    try {
      const view = await own
      // It is wanted no more.
      if (opening !== own) return
      view.addEventListener('pagehide', () => {
        if (opening !== own) return
        // By the user, who wants no pet then.
        opening = undefined
        onChange()
        // A page that goes itself takes the small window along, and is gone by then.
        setTimeout(() => void api.petWindowClosed(), 300)
      })
      onChange({ view, corner })
    } catch (error) {
      if (opening === own) opening = undefined
      console.warn('The pet has no window:', error)
    }
  }
  const undo = api.onPetWindowWanted((isWanted, corner) => {
    if (!isWanted) close()
    else if (!opening) void open(corner)
  })
  return () => {
    undo()
    close()
  }
}
