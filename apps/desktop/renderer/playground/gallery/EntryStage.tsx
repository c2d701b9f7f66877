/*
 * Renders an entry's component within its wrapper, or a fragment if it names none.
 */
import { Fragment, useMemo } from 'react'
import type { ComponentEntry } from '../registry/entry'

/** The component itself, with all that it needs. */
export function EntryStage({ entry, props }: { entry: ComponentEntry; props: Record<string, unknown> }) {
  const { component: Component, wrapper: Wrapper = Fragment } = entry
  // Given props win over mock data of the same name. The memo keeps `mockData` from running on
  // every render.
  const all = useMemo(() => ({ ...entry.mockData?.(), ...props }), [entry, props])
  return (
    <Wrapper key={entry.id}>
      <Component {...all} />
    </Wrapper>
  )
}
