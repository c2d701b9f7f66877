import { getComponentById } from '../registry/registry'
import { EntryStage } from './EntryStage'
import { useEntryProps } from './use-entry-props'

const query = new URLSearchParams(window.location.search)

/** The entry that the address names, in the variant that it names, to take its picture. */
export default function EntryAlone() {
  const entry = getComponentById(query.get('entry') ?? undefined)
  const { props } = useEntryProps(entry, query.get('variant') ?? undefined)
  if (!entry) return <p className="p-8">There is no entry “{query.get('entry')}”.</p>
  return (
    <div className={entry.layout === 'full' ? 'h-dvh' : 'grid min-h-dvh grid-cols-1 place-items-center p-8'}>
      <EntryStage entry={entry} props={props} />
    </div>
  )
}
