/*
 * Draws a settings row whose text is the label of its switch. The caller holds checked; a click on
 * the text or the switch reports the wanted state through onCheckedChange, and the switch follows
 * once the prop changes.
 */
import { Switch } from '@lumet/ui/controls/Switch'
import { cn } from '@lumet/ui/lib/cn'
import { useId, type ReactNode } from 'react'
import { settingsRowClass } from './SettingsRow'
import { settingsUI } from './SettingsUIConstants'

export interface SettingsToggleProps {
  label: ReactNode
  /**
   * Without one, aria-describedby is left off, as it would point to an element that is not there.
   */
  description?: ReactNode
  checked: boolean
  onCheckedChange: (checked: boolean) => void
  /**
   * Dims the whole row to half, so the switch is set back to full opacity lest a dimming of its
   * own add to that.
   */
  disabled?: boolean
  inCard?: boolean
  className?: string
}

/** A row with a switch, which a click anywhere on the row's text flips too. */
export function SettingsToggle({
  label,
  description,
  checked,
  onCheckedChange,
  disabled = false,
  inCard = true,
  className,
}: SettingsToggleProps) {
  // The label's htmlFor sends clicks on the text to the switch. The title's id names the switch
  // without the description, which would otherwise be part of its name.
  const id = useId()
  return (
    <div
      data-layout="settings-row"
      className={cn(settingsRowClass(inCard), disabled && 'opacity-50', className)}
    >
      <label
        htmlFor={id}
        className={cn(
          'min-w-0 flex-1 select-none',
          settingsUI.labelGroup,
          disabled ? 'cursor-not-allowed' : 'cursor-pointer',
        )}
      >
        <div id={`${id}-title`} className={settingsUI.label}>
          {label}
        </div>
        {description && (
          <div
            id={`${id}-description`}
            className={cn(settingsUI.description, settingsUI.labelDescriptionGap)}
          >
            {description}
          </div>
        )}
      </label>
      <Switch
        id={id}
        data-layout="settings-control"
        aria-labelledby={`${id}-title`}
        aria-describedby={description ? `${id}-description` : undefined}
        checked={checked}
        onCheckedChange={onCheckedChange}
        disabled={disabled}
        className="disabled:opacity-100"
      />
    </div>
  )
}
