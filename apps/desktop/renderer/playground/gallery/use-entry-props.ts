/*
 * Holds the values and the variant chosen for the entry on show, with a variant's values laid over
 * the entry's defaults.
 */
import { useState } from 'react'
import type { ComponentEntry, ComponentVariant } from '../registry/entry'

type Props = Record<string, unknown>

interface Choice {
  entry: ComponentEntry | undefined
  props: Props
  variant?: string
}

const begin = (entry: ComponentEntry | undefined, variant?: ComponentVariant): Choice => ({
  entry,
  variant: variant?.name,
  props: {
    ...Object.fromEntries(entry?.props.map(({ name, defaultValue }) => [name, defaultValue]) ?? []),
    ...variant?.props,
  },
})

/** The values with which an entry is shown. Another entry never gets those of the one before. */
export function useEntryProps(entry: ComponentEntry | undefined, firstVariant?: string) {
  const [stored, setChoice] = useState(() =>
    begin(
      entry,
      entry?.variants?.find(({ name }) => name === firstVariant),
    ),
  )
  // The stored choice carries its entry, so after a switch it fails this comparison and the new
  // entry's defaults apply in the same render, without an effect.
  const choice = stored.entry === entry ? stored : begin(entry)
  return {
    props: choice.props,
    variant: choice.variant,
    // Replaces all values, and leaves out the variant, since values set by hand belong to none.
    setProps: (props: Props) => setChoice({ entry, props }),
    chooseVariant: (variant: ComponentVariant) => setChoice(begin(entry, variant)),
  }
}
