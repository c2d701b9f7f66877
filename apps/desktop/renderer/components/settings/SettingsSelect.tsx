/*
 * Puts a drop-down choice in two settings layouts: at full width in a SettingsField, or at a fixed
 * width at the end of a row. Each makes one id for both the label and the control, and passes the
 * remaining props through Choice, which adds the field look and a translated placeholder.
 */
import { cn } from '@lumet/ui/lib/cn'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { OptionSelect, type OptionSelectProps } from '@/components/ui/OptionSelect'
import { SETTINGS_INPUT, SettingsField } from './SettingsField'
import { SettingsRowLabel, settingsRowClass } from './SettingsRow'

export interface SettingsSelectOption {
  value: string
  label: string
}

export interface SettingsSelectProps {
  label?: string
  description?: string
  value: string
  onValueChange: (value: string) => void
  options: readonly SettingsSelectOption[]
  placeholder?: string
  disabled?: boolean
  inCard?: boolean
  className?: string
}

export function SettingsSelect({ label, description, inCard, className, ...choice }: SettingsSelectProps) {
  const id = useId()
  return (
    <SettingsField {...{ id, label, description, inCard, className }}>
      <Choice id={id} {...choice} className="w-full" />
    </SettingsField>
  )
}

/**
 * Makes the label required, since the row has no layout without one.
 */
export interface SettingsSelectRowProps extends SettingsSelectProps {
  label: string
}

/**
 * In a card by default, whereas SettingsSelect passes an absent inCard on and leaves the default
 * to SettingsField.
 */
export function SettingsSelectRow({
  label,
  description,
  inCard = true,
  className,
  ...choice
}: SettingsSelectRowProps) {
  // Ties the title to the control, and lets SettingsRowLabel derive the description's id from it.
  const id = useId()
  return (
    <div data-layout="settings-row" className={cn(settingsRowClass(inCard), className)}>
      <SettingsRowLabel htmlFor={id} label={label} description={description} className="flex-1" />
      <div data-layout="settings-control" className="flex shrink-0 items-center">
        <Choice id={id} {...choice} className="w-[180px]" />
      </div>
    </div>
  )
}

/** In the look of the settings' fields. */
function Choice({ className, placeholder, ...choice }: OptionSelectProps) {
  // An empty placeholder is kept as given; only an absent one is translated.
  const { t } = useTranslation()
  return (
    <OptionSelect
      {...choice}
      placeholder={placeholder ?? t('common.select')}
      className={cn(SETTINGS_INPUT, className)}
    />
  )
}
