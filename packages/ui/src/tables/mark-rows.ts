import type { KeyboardEvent, MouseEvent, PointerEvent } from 'react'
import { markFigure } from './mark-figure'
import { findPlace, HEADER } from './marked-cells'

type Anchor = [node: Node | null, offset: number]

/** The one at that height of those in view, or the nearest. */
function findRowAt(box: HTMLElement, y: number): Element | undefined {
  const top = box.querySelector('thead')!.getBoundingClientRect().bottom
  const bottom = box.getBoundingClientRect().top + box.clientHeight
  const inView = [...box.querySelectorAll('[data-row]')].filter((row) => {
    const place = row.getBoundingClientRect()
    return place.bottom > top && place.top < bottom
  })
  return inView.find((row) => row.getBoundingClientRect().bottom > y) ?? inView.at(-1)
}

const isLong = (box: HTMLElement) => box.scrollHeight > box.clientHeight

/**
 * Who pulls beside the rows, or beyond the edge of a long table to scroll it, marks up to the row at that height: the
 * browser would mark what stands around the table, and copy that.
 */
function endInTable(box: HTMLElement, [anchor, offset]: Anchor, y: number): void {
  const selection = getSelection()
  const table = box.querySelector('table')!
  if (!anchor || !table.contains(anchor) || !selection) return
  const { anchorNode, focusNode, focusOffset } = selection
  if (table.contains(focusNode)) {
    if (!table.contains(anchorNode)) selection.setBaseAndExtent(anchor, offset, focusNode!, focusOffset)
    return
  }
  const { top, bottom } = box.getBoundingClientRect()
  const row = isLong(box) || (y > top && y < bottom) ? findRowAt(box, y) : undefined
  if (!row) return
  const isUpwards = findPlace(row)!.row < (findPlace(anchor)?.row ?? HEADER)
  box.focus({ preventScroll: true })
  selection.setBaseAndExtent(anchor, offset, row, isUpwards ? 0 : row.childNodes.length)
}

/** Where a selection begins that is pulled from below the last row of a short table. */
function findAnchorBelow(box: HTMLElement, y: number): Anchor | undefined {
  const isScrollbar = y > box.getBoundingClientRect().top + box.clientHeight
  const row = isLong(box) || isScrollbar ? undefined : findRowAt(box, y)
  return row && [row, row.childNodes.length]
}

function onPointerDown({ currentTarget: box, target, button, clientY }: PointerEvent<HTMLElement>): void {
  // The menu of another one keeps its release, and the next press would end the marking.
  if (button !== 0) return
  const below = target === box ? findAnchorBelow(box, clientY) : undefined
  if (target === box && !below) return
  const listening = new AbortController()
  let anchor: Anchor | undefined
  // An editor over which the pointer comes makes the selection its own.
  const begin = () => {
    const { anchorNode = null, anchorOffset = 0 } = getSelection() ?? {}
    anchor ??= [anchorNode, anchorOffset]
  }
  const finish = ({ type, clientY }: globalThis.PointerEvent) => {
    listening.abort()
    const hasMarked = !below || getSelection()?.isCollapsed === false
    // Whoever drags marked text away marks nothing else.
    if (anchor && hasMarked && type !== 'pointercancel') endInTable(box, below ?? anchor, clientY)
  }
  window.addEventListener('pointermove', begin, listening)
  window.addEventListener('pointerup', finish, listening)
  window.addEventListener('pointercancel', finish, listening)
}

/** Of a click into the marked text the browser keeps no place from which a click with Shift could mark. */
function onClick({ target }: MouseEvent): void {
  setTimeout(() => {
    const selection = getSelection()
    if (selection?.rangeCount === 0) selection.collapse(target as Element, 0)
  })
}

/** By itself the browser goes on to the next cell, and after the last row out of the table. */
function markToNextRow(box: HTMLElement, step: 1 | -1): boolean {
  const selection = getSelection()
  if (!selection || !box.contains(selection.focusNode)) return false
  const end = findPlace(selection.focusNode)
  // All of it is marked.
  if (!end) return true
  const row = box.querySelector(`[data-row="${end.row + step}"]`)
  const cell = row?.querySelector(`[data-column="${end.column}"]`) ?? row
  if (cell) selection.extend(cell, step > 0 ? cell.childNodes.length : 0)
  cell?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  return true
}

function markAll(box: HTMLElement): boolean {
  getSelection()?.selectAllChildren(box.querySelector('table')!)
  return true
}

function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
  const { currentTarget: box, key, shiftKey, altKey } = event
  const isTaken =
    event.ctrlKey || event.metaKey
      ? key.toLowerCase() === 'a' && markAll(box)
      : shiftKey &&
        !altKey &&
        /^Arrow(Up|Down)$/.test(key) &&
        markToNextRow(box, key === 'ArrowDown' ? 1 : -1)
  if (isTaken) event.preventDefault()
}

/** What the browser's marking lacks in a table of which only the rows in view are drawn. */
export const marking = { onPointerDown, onClick, onDoubleClick: markFigure, onKeyDown }
