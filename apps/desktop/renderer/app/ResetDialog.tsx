/*
 * Connects the reset question to the operation that carries it out. Whether it is open lives in an
 * atom, so ReadyWindow can open it through the store without passing props.
 */
import { atom, useAtom } from 'jotai'
import { ResetConfirmationDialog } from '@/app/shell/ResetConfirmationDialog'
import type { Root } from '@/operations/root'
import { resetApp } from '@/operations/start-up'

export const isResetDialogOpenAtom = atom(false)

/** Asks before all is removed. */
export function ResetDialog({ root }: { root: Root }) {
  const [isOpen, setOpen] = useAtom(isResetDialogOpenAtom)
  // The dialog stays open until resetApp settles, and closes after a failure too, which is then
  // reported in the console.
  const reset = () =>
    resetApp(root)
      .catch((error: unknown) => console.error('Reset failed:', error))
      .finally(() => setOpen(false))
  return (
    <ResetConfirmationDialog open={isOpen} onConfirm={() => void reset()} onCancel={() => setOpen(false)} />
  )
}
