import type { MouseEvent } from 'react'

/** Of a double click, only the first click acts: with the second, the next row of a list may lie under the pointer. */
export const onFirstClick =
  (act: () => void) =>
  ({ detail }: MouseEvent): void => {
    if (detail < 2) act()
  }
