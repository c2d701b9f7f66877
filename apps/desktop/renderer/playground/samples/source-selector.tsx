/*
 * Opens the source popover from a button and holds its open state and selection, with a header
 * menu beside it.
 */
import { Button } from '@lumet/ui/controls/Button'
import { useRef, useState } from 'react'
import { SourceSelectorPopover } from '@/components/sources/SourceSelectorPopover'
import { HeaderMenu } from '@/components/ui/HeaderMenu'
import { mockSources } from '../mock-records'

export default function SourceSelector() {
  // React fills this on commit, so it is still null in the first render, although the popover
  // starts open.
  const anchor = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(true)
  // Toggling builds a new array: a selected slug is filtered out, another goes to the end.
  const [selected, setSelected] = useState(['linear-api'])
  return (
    <main className="flex justify-between p-8">
      <Button ref={anchor} variant="secondary" onClick={() => setOpen(!isOpen)}>
        Sources
      </Button>
      <SourceSelectorPopover
        open={isOpen}
        onOpenChange={setOpen}
        anchorRef={anchor}
        sources={mockSources}
        selectedSlugs={selected}
        onToggleSlug={(slug) =>
          setSelected(
            selected.includes(slug) ? selected.filter((each) => each !== slug) : [...selected, slug],
          )
        }
      />
      <HeaderMenu route="sources" helpFeature="sources" />
    </main>
  )
}
