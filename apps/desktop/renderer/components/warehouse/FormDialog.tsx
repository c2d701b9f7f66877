/*
 * Wraps a caller's fields in a dialog with a cancel and a submit button. The caller owns the field
 * values and decides through `canSubmit` whether they will do. Submitting does not close the
 * dialog: the caller does that, by `isOpen` or by no longer rendering it.
 */
import { Button } from '@lumet/ui/controls/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@lumet/ui/controls/Dialog'
import type { ReactNode } from 'react'

export interface FormDialogProps {
  /**
   * True by default, for callers that render the dialog only while it is needed.
   */
  isOpen?: boolean
  title: ReactNode
  description: string
  /** Names what happens. */
  action: string
  canSubmit: boolean
  onSubmit: () => void
  onClose: () => void
  /** Of the whole dialog. */
  className?: string
  /**
   * Goes with `className` to `DialogContent`, through the rest properties.
   */
  overlayClassName?: string
  children: ReactNode
}

/** Where the workbench, whose texts are Chinese, asks for something. */
export function FormDialog({
  isOpen = true,
  title,
  description,
  action,
  canSubmit,
  onSubmit,
  onClose,
  children,
  ...looks
}: FormDialogProps) {
  return (
    <Dialog open={isOpen} onOpenChange={(open) => !open && onClose()}>
      <DialogContent lang="zh-CN" {...looks}>
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2 text-base">{title}</DialogTitle>
          <DialogDescription>{description}</DialogDescription>
        </DialogHeader>
        <form
          className="flex min-h-0 flex-col gap-4"
          onSubmit={(event) => {
            // Without this the browser would send the form itself and load a page.
            event.preventDefault()
            // Covers a submit that does not come from the button, which the same condition
            // disables.
            if (canSubmit) onSubmit()
          }}
        >
          {children}
          <DialogFooter>
            <Button type="button" variant="secondary" onClick={onClose}>
              取消
            </Button>
            <Button type="submit" disabled={!canSubmit}>
              {action}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
