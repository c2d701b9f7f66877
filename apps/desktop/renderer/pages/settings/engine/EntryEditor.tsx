/*
 * Frames the form of one entry: a heading, a card with the fields handed in as children, and a row
 * with a clear and a save button. It holds no draft. The caller says through canSave whether
 * saving is possible and hears back through onSave and onClear. FieldRow is the grid that callers
 * put around fields meant to share a line.
 */
import { Button } from '@lumet/ui/controls/Button'
import { ReturnFocus } from '@lumet/ui/controls/ReturnFocus'
import { Save } from 'lucide-react'
import { useEffect, useRef, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { SettingsCard, SettingsCardContent } from '@/components/settings/SettingsCard'
import { SettingsSection } from '@/components/settings/SettingsSection'

export interface EntryEditorProps {
  title: string
  description: string
  saveLabel: string
  canSave: boolean
  onSave: () => void
  onClear: () => void
  children: ReactNode
}

/** The form of one server or hook. It comes into view when it opens, and takes the focus until it closes. */
export function EntryEditor({
  title,
  description,
  saveLabel,
  canSave,
  onSave,
  onClear,
  children,
}: EntryEditorProps) {
  const { t } = useTranslation()
  const ref = useRef<HTMLFormElement>(null)
  // The empty list ties this to mounting, so a caller that shows another entry has to mount the
  // form anew, for instance with a new key.
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      // The first button or input in document order gets the focus. preventScroll keeps the
      // browser from jumping there, which would spoil the smooth scroll on the next line.
      ref.current?.querySelector<HTMLElement>('button, input')?.focus({ preventScroll: true })
      ref.current?.scrollIntoView({ behavior: 'smooth', block: 'start' })
    })
    // A form that closes before the frame comes must not take focus or scroll any more.
    return () => cancelAnimationFrame(frame)
  }, [])
  return (
    <form
      ref={ref}
      noValidate
      className="scroll-mt-2"
      onSubmit={(event) => {
        event.preventDefault()
        // A submit need not come from a click on the button, so the condition is checked here as
        // well.
        if (canSave) onSave()
      }}
    >
      <ReturnFocus />
      <SettingsSection title={title} description={description}>
        <SettingsCard>
          <SettingsCardContent className="flex flex-col gap-4">
            {children}
            <div className="flex justify-end gap-2">
              <Button type="button" variant="ghost" size="sm" onClick={onClear}>
                {t('common.clear')}
              </Button>
              <Button size="sm" disabled={!canSave}>
                <Save />
                {saveLabel}
              </Button>
            </div>
          </SettingsCardContent>
        </SettingsCard>
      </SettingsSection>
    </form>
  )
}

/** Fields beside each other where there is room. */
export function FieldRow({ children }: { children: ReactNode }) {
  // One column in a narrow panel; from 560px of panel width on, each child gets a column of equal
  // width.
  return (
    <div className="grid items-start gap-4 @min-[560px]/panel:auto-cols-fr @min-[560px]/panel:grid-flow-col">
      {children}
    </div>
  )
}
