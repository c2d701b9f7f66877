/*
 * Draws single choices as buttons with the radio role, while the caller holds the value. A group
 * passes its value and handler down through context; the cards and options inside compare their
 * own value with it and report clicks back through it. A card also works alone, from its selected
 * and onClick props, whereas an option throws without a group. Key presses inside a group bubble
 * to pickByArrows.
 */
import { cn } from '@lumet/ui/lib/cn'
import { AnimatePresence, motion } from 'motion/react'
import { createContext, use, type ReactNode } from 'react'
import { pickByArrows } from '@/lib/focus/pick-by-arrows'
import { DividedChildren, SETTINGS_CARD } from './SettingsCard'
import { settingsUI } from './SettingsUIConstants'

/**
 * Values are plain strings here, since one context object serves groups of whatever Value type;
 * the group casts them back.
 */
interface RadioGroupContextType {
  value: string
  onValueChange: (value: string) => void
}

/**
 * The null default lets a child find out that no group surrounds it.
 */
const RadioGroupContext = createContext<RadioGroupContextType | null>(null)

/** Nothing outside a group. */
export function useRadioGroupContext(): RadioGroupContextType | null {
  // Returns null rather than throwing, so that the caller decides: SettingsRadioCard falls back on
  // its props, SettingsRadioOption refuses to render.
  return use(RadioGroupContext)
}

export interface SettingsRadioGroupProps<Value extends string> {
  value: Value
  onValueChange: (value: Value) => void
  children: ReactNode
  'aria-label'?: string
  className?: string
}

/** A card of choices, of which one holds. */
export function SettingsRadioGroup<Value extends string>({
  value,
  onValueChange,
  children,
  'aria-label': name,
  className,
}: SettingsRadioGroupProps<Value>) {
  // The compiler does not compare the children's values with Value, so those given to cards and
  // options have to come from the same set as the group's.
  return (
    <RadioGroupContext value={{ value, onValueChange: (picked) => onValueChange(picked as Value) }}>
      <div
        role="radiogroup"
        aria-label={name}
        onKeyDown={pickByArrows}
        className={cn(SETTINGS_CARD, className)}
      >
        <DividedChildren>{children}</DividedChildren>
      </div>
    </RadioGroupContext>
  )
}

export interface SettingsRadioCardProps {
  /**
   * Compared with the group's value by ===, so it has to be unique within a group, or two cards
   * would show as selected. It plays no part outside one.
   */
  value: string
  label: string
  description?: string
  /** At the right end. */
  icon?: ReactNode
  /** Right after the title. */
  badge?: ReactNode
  disabled?: boolean
  /** Under the item while it is selected. */
  expandedContent?: ReactNode
  /** Outside a group: the page says whether it is selected, and hears its clicks. */
  selected?: boolean
  /**
   * Not called inside a group, where the click goes to the group's onValueChange instead.
   */
  onClick?: () => void
  /** Outside a group: a card around it gives it its look. */
  inCard?: boolean
  className?: string
}

export function SettingsRadioCard({
  value,
  label,
  description,
  icon,
  badge,
  disabled,
  expandedContent,
  selected = false,
  onClick,
  inCard = false,
  className,
}: SettingsRadioCardProps) {
  const group = useRadioGroupContext()
  // A group takes precedence over selected: if its value is 'a', the card 'b' is unchecked even
  // with selected set.
  const isSelected = group ? group.value === value : selected
  // The card brings its own SETTINGS_CARD look only when it stands alone, as a group or the page's
  // card already has it. AnimatePresence keeps the expanded content mounted until its closing
  // animation is done, and initial={false} shows content that is there from the start without
  // animating it. That content sits beside the button, not in it, so it can hold controls of its
  // own.
  return (
    <div className={cn(!group && !inCard && SETTINGS_CARD, className)}>
      <button
        type="button"
        role="radio"
        aria-checked={isSelected}
        disabled={disabled}
        onClick={() => (group ? group.onValueChange(value) : onClick?.())}
        className="flex w-full items-center gap-3 px-4 py-3.5 text-left transition-colors enabled:hover:bg-foreground/3 disabled:cursor-not-allowed disabled:opacity-50"
      >
        <RadioCircle isSelected={isSelected} />
        <span className="min-w-0 flex-1">
          <span className={cn('flex items-center gap-2', settingsUI.label)}>
            {label}
            {badge}
          </span>
          {description && <span className={cn('block', settingsUI.description)}>{description}</span>}
        </span>
        {icon}
      </button>
      <AnimatePresence initial={false}>
        {isSelected && expandedContent && (
          <motion.div
            initial={{ height: 0, opacity: 0 }}
            animate={{ height: 'auto', opacity: 1 }}
            exit={{ height: 0, opacity: 0 }}
            transition={{ type: 'spring', stiffness: 500, damping: 40 }}
            className="overflow-hidden"
          >
            <div className="pr-4 pb-3.5 pl-11">{expandedContent}</div>
          </motion.div>
        )}
      </AnimatePresence>
    </div>
  )
}

export interface SettingsRadioOptionProps {
  value: string
  label: string
  description?: string
  disabled?: boolean
  className?: string
}

/** One line of a radio group. */
export function SettingsRadioOption({
  value,
  label,
  description,
  disabled,
  className,
}: SettingsRadioOptionProps) {
  const group = useRadioGroupContext()
  // An option has no selected or onClick props to fall back on. The check also narrows group to
  // non-null for the click handler below.
  if (!group) throw new Error('SettingsRadioOption must be used within SettingsRadioGroup')
  const isSelected = group.value === value
  return (
    <button
      type="button"
      role="radio"
      aria-checked={isSelected}
      disabled={disabled}
      onClick={() => group.onValueChange(value)}
      className={cn(
        'flex w-full items-center gap-3 px-4 py-2.5 text-left text-sm transition-colors enabled:hover:bg-foreground/3 disabled:cursor-not-allowed disabled:opacity-50',
        className,
      )}
    >
      <RadioCircle isSelected={isSelected} />
      <span>
        {label}
        {description && <span className="text-muted-foreground"> · {description}</span>}
      </span>
    </button>
  )
}

/**
 * Only the picture of the state: assistive technology reads aria-checked on the button around it,
 * so whoever uses this has to set both from the same condition.
 */
export function RadioCircle({ isSelected }: { isSelected: boolean }) {
  return (
    <span
      className={cn(
        'grid size-4 shrink-0 place-items-center rounded-full border border-border-strong',
        isSelected && 'border-transparent bg-accent-solid',
      )}
    >
      {isSelected && <span className="size-1.5 rounded-full bg-white" />}
    </span>
  )
}
