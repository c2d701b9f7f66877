/*
 * Puts an EditPopover with a fixed editing context behind a small outlined button, inside
 * PlaygroundAppShellProvider. The props choose the example, the button's text and whether the edit
 * runs inline.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Pencil } from 'lucide-react'
import { EditPopover } from '@/components/edit-popover/EditPopover'
import { PlaygroundAppShellProvider } from '../../PlaygroundAppShellProvider'

export interface EditPopoverPreviewProps {
  /** Otherwise the agent begins a chat of its own. */
  inlineExecution?: boolean
  example?: string
  triggerLabel?: string
}

/**
 * Kept outside the component, so each render passes the same object. Its label also serves as the
 * popover's display label.
 */
const sampleEditContext = {
  label: 'Label Configuration',
  filePath: '/playground/labels/config.json',
  context: 'Playground demo of EditPopover component.',
}

/** No agent answers here: what is sent is only seen on the console. */
export function EditPopoverPreview(props: EditPopoverPreviewProps) {
  // A missing inlineExecution counts as true, so a caller has to pass false to get the separate
  // chat.
  const { inlineExecution = true, example, triggerLabel = 'Edit' } = props
  return (
    <PlaygroundAppShellProvider>
      <div className="flex flex-col items-center gap-3">
        <EditPopover
          context={sampleEditContext}
          displayLabel={sampleEditContext.label}
          example={example}
          inlineExecution={inlineExecution}
          trigger={
            <Button size="sm" variant="outline">
              <Pencil /> {triggerLabel}
            </Button>
          }
        />
        <p className="text-xs text-muted-foreground">Click the button to open the popover</p>
      </div>
    </PlaygroundAppShellProvider>
  )
}
