import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useAtom } from 'jotai'
import {
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
} from 'react'
import { getCurrentZone } from '@/actions/keybinding-context'
import { createEntitySelection, type EntitySelection } from '@/atoms/entity-selection'
import { bringIntoView } from '@/lib/bring-into-view'
import { afterArrival } from '@/lib/focus/lost-focus'
import {
  isMultiSelectActive,
  rangeSelect,
  removeFromSelection,
  selectAll,
  singleSelect,
  toggleSelect,
  type MultiSelectState,
} from '@/lib/multi-select'
import { isMac } from '@/lib/platform'

export interface EntityListOptions<T> {
  /** In the order of display. */
  items: readonly T[]
  getId: (item: T) => string
  /** The user moved to the item with a key, or pressed it. */
  onShow: (item: T, by: 'key' | 'press') => void
  /** Enter or Space on the item. */
  onActivate?: (item: T) => void
  /** Ctrl and Shift with a press: the item is to be shown beside the others. */
  onShowBeside?: (item: T) => void
  /** Any other key on the item. */
  onKey?: (event: KeyboardEvent, item: T) => void
  multiSelect?: boolean
  /** Without it, the list keeps its own. */
  selection?: EntitySelection
}

/** The same functions for all rows, so that a change of one row draws no other. They read the row from its element. */
export interface RowHandlers {
  onKeyDown: (event: KeyboardEvent<HTMLElement>) => void
  onFocus: (event: FocusEvent<HTMLElement>) => void
  onMouseDown: (event: MouseEvent<HTMLElement>) => void
}

export interface RowInteractions {
  rowId: string
  /** Tab leads to this row of the list. */
  isTabStop: boolean
  isSelected: boolean
  isInMultiSelect: boolean
  handlers: RowHandlers
}

const ROW = 'item-'
export const getRowElementId = (id: string) => ROW + id

/** On a Mac, Ctrl with a press is the other button. */
const isMenuPress = (event: MouseEvent) => event.button === 2 || (isMac && event.ctrlKey)

/** Gives a list its keys, presses and selection: arrows, Home, End, Enter, and Ctrl or Shift with a press. */
export function useEntityListInteractions<T>(options: EntityListOptions<T>) {
  const { items, getId, onShow, onActivate, multiSelect = false } = options
  const [own] = useState(createEntitySelection)
  const [state, setState] = useAtom((options.selection ?? own).stateAtom)
  const ids = useMemo(() => items.map(getId), [items, getId])
  const isMulti = multiSelect && isMultiSelectActive(state)

  // The focus can rest on a row that is not selected, until the selection moves on.
  const [focused, setFocused] = useState({ id: '', selected: state.selected })
  const wanted = focused.selected === state.selected && focused.id ? focused.id : state.selected
  const activeIndex = wanted === null ? -1 : ids.indexOf(wanted)
  const tabStop = ids[Math.max(activeIndex, 0)]

  // A row that was far away is there only once the list has been drawn.
  const pendingMove = useRef<{ id: string; takesFocus: boolean } | null>(null)
  useLayoutEffect(() => {
    const move = pendingMove.current
    const row = move && document.getElementById(getRowElementId(move.id))
    if (!row) return
    pendingMove.current = null
    if (move.takesFocus) row.focus({ preventScroll: true })
    row.scrollIntoView({ block: 'nearest' })
  })

  // The list also shows what was opened elsewhere, and its place again when it comes back. A chat that is written in
  // goes to the top, and the list with it.
  const shown = useRef<{ id: string | null; isFirst: boolean }>({ id: null, isFirst: false })
  useLayoutEffect(() => {
    const id = state.selected
    const isFirst = id !== null && ids[0] === id
    const isThere = id === shown.current.id && (shown.current.isFirst || !isFirst)
    const row = document.getElementById(getRowElementId(id ?? ''))
    if (!row) return
    shown.current = { id, isFirst }
    if (!isThere) bringIntoView(row)
  }, [ids, state.selected])

  // Who archives one after another with the keyboard goes on with the row in the place of the one that has gone.
  const place = useRef(-1)
  useLayoutEffect(() => {
    const last = place.current
    place.current = ids.indexOf(focused.id)
    const next = ids[Math.min(last, ids.length - 1)]
    if (last < 0 || place.current >= 0 || next === undefined || getCurrentZone() !== 'navigator') return
    afterArrival(() => document.getElementById(getRowElementId(next))?.focus({ preventScroll: true }))
  }, [ids, focused.id])

  // Keys act on the one that is marked, not where the last of several was added, or the last key before a step back.
  useLayoutEffect(() => {
    if (isMulti || !document.activeElement?.id.startsWith(ROW)) return
    document.getElementById(getRowElementId(state.selected ?? ''))?.focus({ preventScroll: true })
  }, [isMulti, state.selected])

  const select = (next: MultiSelectState, by: 'key' | 'press') => {
    const place = ids.indexOf(next.selected ?? '')
    const only = isMultiSelectActive(next) ? undefined : items[place]
    if (only === undefined || (!isMulti && next.selected === state.selected)) return setState(next)
    // One alone would be marked beside the page of another.
    setState(singleSelect(getId(only), place))
    onShow(only, by)
  }

  const moveTo = (index: number, extend: boolean, takesFocus: boolean) => {
    const [id, item] = [ids[index], items[index]]
    if (id === undefined || item === undefined) return
    pendingMove.current = { id, takesFocus }
    if (extend) return select(rangeSelect(state, index, ids), 'key')
    setState(singleSelect(id, index))
    onShow(item, 'key')
  }

  /** Keys in a search field move through the list and leave the focus where it is. */
  const handleKey = (event: KeyboardEvent, takesFocus = true): void => {
    if (event.nativeEvent.isComposing || event.ctrlKey || event.metaKey || event.altKey) return
    const item = items[activeIndex]
    const last = ids.length - 1
    const extend = event.shiftKey && multiSelect
    const target = {
      ArrowDown: activeIndex < last ? activeIndex + 1 : extend ? last : 0,
      ArrowUp: activeIndex > 0 ? activeIndex - 1 : extend ? 0 : last,
      Home: 0,
      End: last,
    }[event.key]
    if (target !== undefined) {
      moveTo(target, extend, takesFocus)
    } else if (event.key === 'Enter' || event.key === ' ') {
      if (item === undefined) return
      if (!isMulti) setState(singleSelect(ids[activeIndex]!, activeIndex))
      onActivate?.(item)
    } else {
      if (item !== undefined) options.onKey?.(event, item)
      return
    }
    event.preventDefault()
  }

  const focusActiveItem = () => {
    const row = tabStop === undefined ? null : document.getElementById(getRowElementId(tabStop))
    if (row) row.focus()
    else if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  }

  const handlers: RowHandlers = useStableCallbacks({
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      // Not from a control in the row, nor from a menu that hangs on it.
      if (event.target === event.currentTarget) handleKey(event)
    },
    onFocus(event: FocusEvent<HTMLElement>) {
      const id = event.currentTarget.id.slice(ROW.length)
      if (event.target === event.currentTarget) setFocused({ id, selected: state.selected })
    },
    onMouseDown(event: MouseEvent<HTMLElement>) {
      const id = event.currentTarget.id.slice(ROW.length)
      const index = ids.indexOf(id)
      const item = items[index]
      if (item === undefined) return
      const toggle = () => {
        // What a filter hides is none of several.
        const hidden = [...state.selectedIds].filter((each) => !ids.includes(each))
        select(toggleSelect(removeFromSelection(state, hidden), id, index), 'press')
      }
      if (isMenuPress(event)) {
        // The keys would later go on from here, beside the row that is marked.
        event.preventDefault()
        if (isMulti && !state.selectedIds.has(id)) toggle()
      } else if (options.onShowBeside && event.shiftKey && (event.metaKey || event.ctrlKey)) {
        event.preventDefault()
        options.onShowBeside(item)
      } else if (multiSelect && (event.metaKey || event.ctrlKey || event.shiftKey)) {
        // Otherwise texts would be selected too. The keys go on from here.
        event.preventDefault()
        event.currentTarget.focus({ preventScroll: true })
        if (event.shiftKey) select(rangeSelect(state, index, ids), 'press')
        else toggle()
      } else {
        // First the row's, so that what is shown can take the focus from it.
        event.preventDefault()
        event.currentTarget.focus({ preventScroll: true })
        setState(singleSelect(id, index))
        onShow(item, 'press')
      }
    },
  })

  return {
    getRowProps(item: T): RowInteractions {
      const id = getId(item)
      return {
        rowId: id,
        isTabStop: id === tabStop,
        isSelected: id === state.selected,
        isInMultiSelect: isMulti && state.selectedIds.has(id),
        handlers,
      }
    },
    searchInputProps: {
      'aria-activedescendant': activeIndex < 0 ? undefined : getRowElementId(ids[activeIndex]!),
      onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
        if (['ArrowDown', 'ArrowUp', 'Enter'].includes(event.key)) handleKey(event, false)
        else if (event.key === 'Escape' && !event.nativeEvent.isComposing) focusActiveItem()
      },
    },
    activeId: tabStop,
    focusActiveItem,
    selectAll: () => setState(selectAll(ids)),
    isMultiSelectActive: isMulti,
  }
}
