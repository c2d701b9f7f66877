/*
 * Shows a list of options that can be narrowed by typing and walked through by keys. The query
 * lives here, while the caller supplies the texts to look in and draws each option. Key presses
 * bubble from the field and the options to one handler on the wrapper, which finds its targets in
 * the DOM, so options have to be buttons to be reached.
 */
import { asSearched } from '@lumet/core/plain-signs'
import { useState, type KeyboardEvent, type ReactNode } from 'react'
import { focusByArrows } from '@/lib/focus/arrow-focus'

export interface SearchedListProps<Item> {
  items: readonly Item[]
  /** In which the search looks. */
  textsOf: (item: Item) => (string | undefined)[]
  /** Without one there is no search field. */
  searchPlaceholder?: string
  emptyText: string
  children: (item: Item) => ReactNode
}

/** What a menu of options holds. */
export function SearchedList<Item>({
  items,
  textsOf,
  searchPlaceholder,
  emptyText,
  children,
}: SearchedListProps<Item>) {
  const [query, setQuery] = useState('')
  // Spaces alone count as no query: the empty text is contained in every other, so each item with
  // at least one entry in textsOf stays.
  const wanted = query.trim() ? asSearched(query) : ''
  const shown = items.filter((item) => textsOf(item).some((text) => asSearched(text ?? '').includes(wanted)))
  return (
    <div onKeyDown={goThroughOptions}>
      {searchPlaceholder && (
        <input
          autoFocus
          value={query}
          placeholder={searchPlaceholder}
          aria-label={searchPlaceholder}
          onChange={(event) => setQuery(event.target.value)}
          className="h-9 w-full border-b bg-transparent px-3 text-sm outline-none placeholder:text-faint-foreground"
        />
      )}
      <div className="max-h-72 overflow-y-auto p-1">
        {shown.map(children)}
        {shown.length === 0 && (
          <p className="px-3 py-4 text-center text-sm text-muted-foreground">{emptyText}</p>
        )}
      </div>
    </div>
  )
}

function goThroughOptions(event: KeyboardEvent<HTMLElement>): void {
  const { target, currentTarget, key } = event
  const isInText = target instanceof HTMLInputElement
  // Enter takes the first option, but only after something was typed, and not when it merely
  // confirms a composition of an input method.
  if (isInText && key === 'Enter' && target.value.trim() && !event.nativeEvent.isComposing) {
    event.preventDefault()
    // The first button in document order, which is the top option; with no match there is none and
    // nothing happens.
    currentTarget.querySelector('button')?.click()
  } else if (!isInText || key.startsWith('Arrow'))
    focusByArrows(event, [...currentTarget.querySelectorAll<HTMLElement>('input, button')])
}
