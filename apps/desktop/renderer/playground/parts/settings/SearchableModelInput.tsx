/*
 * A text field for a model's id, joined with a button that opens a searchable list of known
 * models. The owner holds the value and the models, while `useOpening` holds whether the list is
 * open. Opening the list also asks the owner for fresh models, and the list is drawn from whatever
 * `models` then contains. Typing and picking both end in `onChange`, so the owner need not tell
 * them apart.
 */
import { Input } from '@lumet/ui/controls/Input'
import { Popover, PopoverContent, PopoverTrigger } from '@lumet/ui/controls/Popover'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { useTranslation } from 'react-i18next'
import { SearchedList } from '@/components/settings/SearchedList'
import { useOpening } from '@/components/settings/use-opening'
import { SETTINGS_INPUT } from '@/components/settings/SettingsField'

export interface ModelOption {
  id: string
  /**
   * Without a name, or with an empty one, the list shows the id instead.
   */
  name?: string
}

export interface SearchableModelInputProps {
  value: string
  /**
   * Gets the text at each keystroke as well as a picked id, so the value need not be the id of a
   * listed model.
   */
  onChange: (value: string) => void
  /** Called after a pick too, so that what is saved on leaving the field is saved then. */
  onBlur?: () => void
  placeholder?: string
  models: readonly ModelOption[]
  isLoading?: boolean
  /** Asked for the models whenever the list is to open. The page tells of failures. */
  onFetchModels?: () => void | Promise<void>
  fetchDisabled?: boolean
  'aria-label'?: string
  className?: string
}

/** Takes any model's id, and lists those that are known. */
export function SearchableModelInput({
  value,
  onChange,
  onBlur,
  placeholder = 'e.g., orvan3-coder-flash',
  models,
  isLoading = false,
  onFetchModels,
  fetchDisabled = false,
  'aria-label': name,
  className,
}: SearchableModelInputProps) {
  const { t } = useTranslation()
  // `opening` is the list's key: when it changes, React mounts the list anew and its earlier state
  // is gone. `isOpen` alone does not show the popover, which also needs at least one model.
  const { isOpen, opening, setOpen } = useOpening()
  const toggle = async (open: boolean) => {
    // Set before the fetch, so models that are already known show without waiting for it.
    setOpen(open)
    if (!open || !onFetchModels) return
    try {
      await onFetchModels()
      // Reached only when the fetch succeeds; a rejection leaves the open state as it was.
      setOpen(true)
    } catch {
      // The list keeps the models that it had.
    }
  }
  return (
    <Popover open={isOpen && models.length > 0} onOpenChange={(open) => void toggle(open)}>
      <div className={className}>
        <div className="relative">
          <Input
            value={value}
            placeholder={placeholder}
            aria-label={name}
            onChange={(event) => onChange(event.target.value)}
            onBlur={onBlur}
            className={`${SETTINGS_INPUT} pr-10`}
          />
          <PopoverTrigger
            disabled={fetchDisabled || isLoading}
            aria-label={t('apiSetup.searchModels')}
            className="absolute inset-y-1 right-1 grid w-7 place-items-center rounded-sm border text-2xs text-muted-foreground hover:bg-foreground/5 disabled:opacity-50"
          >
            {isLoading ? <Spinner /> : '▼'}
          </PopoverTrigger>
        </div>
      </div>
      <PopoverContent align="end" className="min-w-[280px] p-0">
        <SearchedList
          key={opening}
          items={models}
          textsOf={({ id, name }) => [id, name]}
          searchPlaceholder={t('apiSetup.searchModels')}
          emptyText={t('settings.ai.noModelsFound')}
        >
          {(model) => (
            <button
              key={model.id}
              type="button"
              aria-pressed={model.id === value}
              onClick={() => {
                // The id goes out before `onBlur`, because an owner that saves on blur must have
                // been told of the pick by then.
                onChange(model.id)
                setOpen(false)
                onBlur?.()
              }}
              className="block w-full rounded-md px-2 py-1.5 text-left text-sm hover:bg-foreground/7 aria-pressed:bg-foreground/4"
            >
              {model.name || model.id}
            </button>
          )}
        </SearchedList>
      </PopoverContent>
    </Popover>
  )
}
