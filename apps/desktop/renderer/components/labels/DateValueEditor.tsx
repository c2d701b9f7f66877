/*
 * Edits a label's date as free text, with a calendar beside it. The text is local state and is
 * read as a phrase on each render; a date found there is previewed below the field and marked in
 * the calendar. Typing alone stores nothing: that waits for blur, Enter or a click outside, which
 * share one store function. A day picked in the calendar is stored at once.
 */
import { Input } from '@lumet/ui/controls/Input'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { Popover, PopoverAnchor, PopoverContent } from '@lumet/ui/controls/Popover'
import { CalendarDays } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Calendar } from '@/components/date-picker/Calendar'
import { describeDay, fromStoredDay, readDatePhrase, toStoredDay, writeDay } from './date-phrases'
import { ValueEditorFrame, type ValueEditorProps } from './ValueEditorFrame'

/**
 * A stored 2026-01-30 is shown as January 30, 2026. A value that is not a plain day is shown raw.
 */
function textOf(value: string): string {
  const day = fromStoredDay(value)
  return day ? writeDay(day) : value
}

/** Takes a phrase, or a day from a calendar. A phrase that names no date leaves the value as it was. */
export default function DateValueEditor(editor: ValueEditorProps) {
  const { t } = useTranslation()
  const { value, onValueChange, close } = editor
  const [text, setText] = useState(() => textOf(value))
  const [isCalendarOpen, setCalendarOpen] = useState(false)
  const date = readDatePhrase(text)
  // Blank text is valid too: store then passes undefined, which clears the value.
  const isValid = date !== undefined || !text.trim()
  const store = () => {
    // A look at a value with a time must not cut it off.
    if (isValid && text !== textOf(value)) onValueChange(date && toStoredDay(date))
  }
  // While the text names no date, the calendar falls back on the stored day.
  const shownDay = date ?? fromStoredDay(value)
  return (
    <ValueEditorFrame {...editor} onLeave={store}>
      <Popover open={isCalendarOpen} onOpenChange={setCalendarOpen}>
        <PopoverAnchor asChild>
          <div className="relative">
            <Input
              autoFocus
              value={text}
              placeholder={t('labelValue.date')}
              aria-label={t('labelValue.date')}
              className="pr-9"
              onChange={(event) => setText(event.target.value)}
              onBlur={store}
              onKeyDown={(event) => {
                // An Enter that only confirms an input method's composition, as when typing
                // Chinese, must neither store nor close.
                if (event.nativeEvent.isComposing) return
                if (event.key === 'ArrowDown') setCalendarOpen(true)
                else if (event.key === 'Enter' && isValid) {
                  store()
                  close()
                } else if (event.key !== 'Enter') return
                // Enter on an unreadable phrase gets here as well: it stores nothing and the
                // editor stays open.
                event.preventDefault()
              }}
            />
            <IconButton
              icon={CalendarDays}
              label={t('labelValue.selectDate')}
              onClick={() => setCalendarOpen((isOpen) => !isOpen)}
              className="absolute inset-y-0 right-0.5 my-auto"
            />
          </div>
        </PopoverAnchor>
        <PopoverContent
          aria-label={t('labelValue.date')}
          side="top"
          align="end"
          sideOffset={8}
          className="w-[220px] p-2"
        >
          <Calendar
            mode="single"
            captionLayout="dropdown"
            autoFocus
            selected={shownDay}
            defaultMonth={shownDay}
            onSelect={(day) => {
              setCalendarOpen(false)
              // Without a day the calendar still closes, but text and value stay.
              if (!day) return
              setText(writeDay(day))
              onValueChange(toStoredDay(day))
            }}
          />
        </PopoverContent>
      </Popover>
      {date && <p className="px-2 text-xs text-muted-foreground">{describeDay(date)}</p>}
    </ValueEditorFrame>
  )
}
