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
import type { ScenarioTemplate } from './scenarios'

export interface ScenarioDialogProps {
  template: ScenarioTemplate
  action: string
  canStart: boolean
  onStart: () => void
  onClose: () => void
  children: ReactNode
}

/** The frame in which a scenario asks for what it needs. */
export function ScenarioDialog({
  template,
  action,
  canStart,
  onStart,
  onClose,
  children,
}: ScenarioDialogProps) {
  const { icon: Icon, title, description } = template
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent className="max-w-lg" overlayClassName="backdrop-blur-sm">
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2 text-base">
            <Icon className="size-4 text-muted-foreground" />
            {title}
          </DialogTitle>
          <DialogDescription>{description}</DialogDescription>
        </DialogHeader>
        <form
          className="flex min-h-0 flex-col gap-4"
          onSubmit={(event) => {
            event.preventDefault()
            if (canStart) onStart()
          }}
        >
          {children}
          <DialogFooter>
            <Button type="button" variant="secondary" onClick={onClose}>
              取消
            </Button>
            <Button type="submit" disabled={!canStart}>
              {action}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
