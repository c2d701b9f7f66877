/*
 * Lays out the whole playground: a list of components, a preview of the selected one and a panel
 * for its variants and props. The selected id and the state of the panel are kept in stored state.
 * The entry is looked up from the id on each render, and `useEntryProps` supplies the props that
 * preview and panel share, so an edit in the panel reaches the preview.
 */
import { IconButton } from '@lumet/ui/controls/IconButton'
import { PanelRight } from 'lucide-react'
import { useState } from 'react'
import { RozavUvorarSymbol } from '@/components/icons/RozavUvorarSymbol'
import { getCategories, getComponentById } from '../registry/registry'
import { ComponentPreview } from './ComponentPreview'
import { Sidebar } from './Sidebar'
import { ThemeControls } from './ThemeControls'
import { useStoredState, type StoredForm } from './use-stored-state'
import { useEntryProps } from './use-entry-props'
import { VariantsSidebar } from './VariantsSidebar'

const componentId: StoredForm<string> = {
  // A stored id that no longer belongs to an entry becomes the empty string, which stands for no
  // selection.
  read: (stored) => getComponentById(stored ?? undefined)?.id ?? '',
  // The empty string is given out as null, so no selection is not stored as an id.
  write: (id) => id || null,
}
/**
 * Open unless the text is exactly `false`, so the panel is open when nothing is stored.
 */
const openFlag: StoredForm<boolean> = { read: (stored) => stored !== 'false', write: String }

/** Shows any component alone, in all its variants, without a server. */
export default function PlaygroundApp() {
  // The function itself is passed, so React calls it for the initial state and not on every
  // render.
  const [categories] = useState(getCategories)
  const [selectedId, setSelectedId] = useStoredState('selected-component', componentId)
  const [isVariantsOpen, setVariantsOpen] = useStoredState('variants-sidebar-open', openFlag)
  const entry = getComponentById(selectedId)
  // Called even without an entry, since hooks must run in the same order on each render; the
  // choice of what to show comes later.
  const { props, variant, setProps, chooseVariant } = useEntryProps(entry)
  return (
    <div className="flex h-dvh flex-col">
      <header className="flex h-12 shrink-0 items-center gap-2 border-b px-4">
        <RozavUvorarSymbol className="size-5" />
        <h1 className="flex-1 truncate text-sm font-semibold">Design System Playground</h1>
        <ThemeControls />
        <IconButton
          icon={PanelRight}
          label={isVariantsOpen ? 'Hide variants' : 'Show variants'}
          aria-pressed={isVariantsOpen}
          onClick={() => setVariantsOpen(!isVariantsOpen)}
        />
      </header>
      <div className="flex min-h-0 flex-1">
        <Sidebar categories={categories} selectedId={selectedId} onSelect={setSelectedId} />
        {entry ? (
          <ComponentPreview entry={entry} props={props} />
        ) : (
          <p className="m-auto text-sm text-muted-foreground">Select a component from the sidebar</p>
        )}
        {entry && isVariantsOpen && (
          <VariantsSidebar
            entry={entry}
            selectedVariant={variant}
            onVariantSelect={chooseVariant}
            props={props}
            onPropsChange={setProps}
          />
        )}
      </div>
    </div>
  )
}
