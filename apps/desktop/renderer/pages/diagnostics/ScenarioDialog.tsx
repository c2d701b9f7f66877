/*
 * Wraps a scenario's own controls in the shared form dialog, with icon, title and description
 * taken from the template. It holds no state: the caller decides by `canStart` whether submitting
 * is possible.
 */
import type { ReactNode } from 'react'
import { FormDialog } from '@/components/warehouse/FormDialog'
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
  // JSX takes a lowercase tag for an HTML element, so the icon component needs a capitalised name.
  const { icon: Icon, title, description } = template
  return (
    <FormDialog
      title={
        <>
          <Icon className="size-4 text-muted-foreground" />
          {title}
        </>
      }
      description={description}
      action={action}
      canSubmit={canStart}
      onSubmit={onStart}
      onClose={onClose}
      className="max-w-lg"
      overlayClassName="backdrop-blur-sm"
    >
      {children}
    </FormDialog>
  )
}
