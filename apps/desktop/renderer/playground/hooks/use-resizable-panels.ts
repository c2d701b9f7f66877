import { useState } from 'react'
import { get, KEYS, set } from '@/lib/storage/local-storage'

/** The sizes of a group of panels, which the page remembers under the group's key. */
export function useResizablePanels(groupKey: string, defaultSizes: number[]) {
  const [layout, setLayout] = useState(() => {
    const stored = get<unknown>(KEYS.panelLayout, [], groupKey)
    return isLayout(stored) && stored.length === defaultSizes.length ? stored : defaultSizes
  })
  const onLayoutChange = (sizes: number[]) => {
    setLayout(sizes)
    set(KEYS.panelLayout, sizes, groupKey)
  }
  return { layout, onLayoutChange }
}

const isLayout = (stored: unknown): stored is number[] =>
  Array.isArray(stored) && stored.every((size) => typeof size === 'number')
