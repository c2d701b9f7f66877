import { Dialog } from 'radix-ui'
import { useCallback, useRef } from 'react'
import { useRegisterModal } from '../lib/window-layers'

/** Stands in the content of a dialog: the key that closes the window closes the dialog first. */
export function CloseOnWindowKey() {
  const ref = useRef<HTMLButtonElement>(null)
  useRegisterModal(
    true,
    useCallback(() => ref.current?.click(), []),
  )
  return <Dialog.Close ref={ref} hidden />
}
