/*
 * Runs one list of sessions, sources and skills with search, keys and multiple selection, which
 * props switch on. The query narrows the fixed items, and the narrowed list goes to
 * useEntityListInteractions, which supplies the props for the search box and the rows. The
 * selection lives in a jotai atom that belongs to this mount. A status line above the list reports
 * the item count, the selected rows and, for a moment, the last activation.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { useAtom } from 'jotai'
import { Search } from 'lucide-react'
import { useEffect, useState } from 'react'
import { createEntitySelection } from '@/atoms/entity-selection'
import { EntityList } from '@/components/entity-list/EntityList'
import { EntityListEmptyScreen } from '@/components/entity-list/EntityListEmptyScreen'
import { EntityRow } from '@/components/entity-list/EntityRow'
import { useEntityListInteractions } from '@/components/entity-list/use-entity-list-interactions'
import { singleSelect } from '@/lib/multi-select'
import { describeEntity } from './entity-rows'
import { sampleSessions, sampleSkills, sampleSources, type MockEntity } from './sample-entities'

export interface InteractiveEntityListPreviewProps {
  enableSearch: boolean
  enableMultiSelect: boolean
  /**
   * Turns on the activation handler and the hint about keys below the list.
   */
  enableKeyboard: boolean
}

const ITEMS: MockEntity[] = [...sampleSessions, ...sampleSources, ...sampleSkills]
const NOTICE_MS = 1500
/**
 * The bare id is enough as a key only because the ids of the three kinds do not clash in the
 * sample data.
 */
const getId = ({ id }: MockEntity) => id

/** All that a list can do: search, keys, and several selected rows. */
export function InteractiveEntityListPreview(props: InteractiveEntityListPreviewProps) {
  const { enableSearch, enableMultiSelect, enableKeyboard } = props
  const [query, setQuery] = useState('')
  // An object rather than a bare name: activating the same item twice gives a new object, so the
  // effect below runs again and the notice gets its full time once more.
  const [activated, setActivated] = useState<{ name: string }>()
  // The cleanup stops the pending timer, so an older one cannot remove a newer notice. Activated
  // at 0 ms and again at 1000 ms, the notice goes at 2500 ms.
  useEffect(() => {
    if (!activated) return
    const timer = setTimeout(() => setActivated(undefined), NOTICE_MS)
    return () => clearTimeout(timer)
  }, [activated])

  // Blanks alone count as no search, but a real query is not trimmed, so a trailing blank must
  // match too. Turning search off ignores the typed query without erasing it.
  const wanted = enableSearch && query.trim() ? query.toLowerCase() : ''
  const items = ITEMS.filter(({ name }) => name.toLowerCase().includes(wanted))
  // Passed as an initializer, createEntitySelection is not called again on later renders. The same
  // selection goes to the hook and, through its stateAtom, to useAtom, so that the status line and
  // the rows read one state.
  const [selection] = useState(createEntitySelection)
  const [selected, setSelected] = useAtom(selection.stateAtom)
  const list = useEntityListInteractions({
    items,
    getId,
    selection,
    onShow: () => {},
    onActivate: enableKeyboard ? ({ name }: MockEntity) => setActivated({ name }) : undefined,
    multiSelect: enableMultiSelect,
  })
  // Reduces a multiple selection to the one row held in selected.selected, so "Clear" leaves that
  // row selected. With rows a, b and c shown and b held, singleSelect gets b and 1. The index is
  // taken from the filtered items, the same list the hook works on. If no row is held, nothing
  // changes.
  const keepActive = () => {
    const id = selected.selected
    if (id !== null) setSelected(singleSelect(id, items.map(getId).indexOf(id)))
  }
  return (
    <div className="flex w-[340px] flex-col gap-2 text-xs">
      <p role="status" className="flex h-6 items-center gap-2 text-muted-foreground">
        {items.length} items
        {list.isMultiSelectActive && (
          <>
            <Bar />
            <span className="text-accent-text">{selected.selectedIds.size} selected</span>
            <Button size="sm" variant="link" className="h-auto p-0 text-xs" onClick={keepActive}>
              Clear
            </Button>
          </>
        )}
        {activated && (
          <>
            <Bar />
            <span className="animate-fade-in truncate text-success-text">Activated: {activated.name}</span>
          </>
        )}
      </p>
      <div className="flex h-[520px] flex-col overflow-hidden rounded-lg border bg-navigator">
        <EntityList
          label="Entities"
          groups={items.length > 0 ? [{ key: 'all', items }] : []}
          getId={getId}
          activeId={list.activeId}
          header={
            enableSearch && (
              <div className="relative m-2">
                <Search className="absolute top-1/2 left-2.5 size-3.5 -translate-y-1/2 text-muted-foreground" />
                <Input
                  {...list.searchInputProps}
                  aria-label="Search"
                  placeholder="Search entities..."
                  className="pl-8"
                  value={query}
                  onChange={({ currentTarget }) => setQuery(currentTarget.value)}
                />
              </div>
            )
          }
          emptyState={
            <EntityListEmptyScreen
              icon={<Search />}
              title="No results"
              description="Try a different search term."
            />
          }
          renderItem={(item, isFirstInGroup) => (
            <EntityRow
              key={item.id}
              {...list.getRowProps(item)}
              {...describeEntity(item)}
              showSeparator={!isFirstInGroup}
            />
          )}
        />
      </div>
      <div className="text-muted-foreground">
        {enableKeyboard && <p>Arrow keys to navigate, Enter to activate</p>}
        {enableMultiSelect && <p>Cmd+Click to toggle, Shift+Click to range select</p>}
        {enableSearch && <p>Type in the search box to filter</p>}
      </div>
    </div>
  )
}

/**
 * As a const it has no value until the module has run to this point, which is enough because it is
 * used only while rendering.
 */
const Bar = () => <span className="h-3 w-px bg-border" />
