import { useCallback, type RefCallback } from 'react'
import { layOutStack, type StackOptions, type StackedItem } from '@/lib/stack-layout'

/**
 * Lays out the children of a row that may get too narrow for them. Styles are written at once, without a new
 * drawing, so that the row never shows the old layout in its new width.
 */
export function useDynamicStack({
  gap,
  minVisible,
  reservedStart,
}: StackOptions = {}): RefCallback<HTMLElement> {
  return useCallback(
    (row: HTMLElement | null) => {
      if (!row) return
      const layOut = () => {
        const children = [...row.children].filter((child) => child instanceof HTMLElement)
        const widths = children.map((child) => child.offsetWidth)
        const { items, isTight } = layOutStack(widths, row.clientWidth, { gap, minVisible, reservedStart })
        children.forEach((child, index) => {
          const { marginLeft, fade } = items[index]!
          child.style.marginLeft = `${marginLeft}px`
          child.style.maskImage = fade ? maskOf(fade) : ''
          if (!isTight) return
          child.style.position = 'relative'
          child.style.zIndex = String(index)
        })
      }
      layOut()
      const sizes = new ResizeObserver(layOut)
      const items = new MutationObserver(layOut)
      sizes.observe(row)
      items.observe(row, { childList: true })
      return () => {
        sizes.disconnect()
        items.disconnect()
      }
    },
    [gap, minVisible, reservedStart],
  )
}

function maskOf({ start, end, alpha }: NonNullable<StackedItem['fade']>): string {
  const faded = `rgb(0 0 0 / ${alpha})`
  return `linear-gradient(to right, #000 calc(100% - ${start}px), ${faded} calc(100% - ${end}px), ${faded})`
}
