/*
 * Lets the user switch sources on and off in a filterable popover. It fits
 * `FilterableSelectPopover` to sources: the slug identifies a source and the name is its label. No
 * selection is kept here; a toggle goes to the owner, whose new `selectedSlugs` then decide which
 * rows are checked.
 */
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import {
  FilterableSelectPopover,
  type FilterableSelectPopoverProps,
} from '../controls/FilterableSelectPopover'
import { cn } from '@lumet/ui/lib/cn'
import { Check, Database } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { SourceAvatar } from '@/components/icons/SourceAvatar'

/**
 * The opening state and the anchor are borrowed from the general popover's props, so the two types
 * cannot drift apart.
 */
export interface SourceSelectorPopoverProps extends Pick<
  FilterableSelectPopoverProps<LoadedSource>,
  'open' | 'onOpenChange' | 'anchorRef'
> {
  sources: LoadedSource[]
  selectedSlugs: string[]
  /**
   * Gets the slug alone, whether the source was selected or not, so the owner must work out if it
   * is to be added or removed.
   */
  onToggleSlug: (slug: string) => void
}

/** Hangs from the button that opens it. */
export function SourceSelectorPopover(props: SourceSelectorPopoverProps) {
  const { sources, selectedSlugs, onToggleSlug, ...popover } = props
  const { t } = useTranslation()
  // The check mark is made invisible rather than left out, so it keeps its room and a name's width
  // does not change on selection.
  return (
    <FilterableSelectPopover
      {...popover}
      items={sources}
      getKey={({ config }) => config.slug}
      getLabel={({ config }) => config.name}
      isSelected={({ config }) => selectedSlugs.includes(config.slug)}
      onToggle={({ config }) => onToggleSlug(config.slug)}
      filterPlaceholder={t('sourceSelector.search')}
      emptyState={
        <>
          {t('sourceSelector.none')}
          <br />
          {t('sourceSelector.addInSettings')}
        </>
      }
      noResultsState={t('sourceSelector.noMatch')}
      renderItem={(source, { selected }, index) => (
        <div
          data-tutorial={index === 0 ? 'source-dropdown-item-first' : undefined}
          className="flex items-center gap-2 text-sm"
        >
          {source.config.slug ? (
            <SourceAvatar source={source} size="sm" />
          ) : (
            <Database className="size-4 shrink-0 text-muted-foreground" />
          )}
          <span className="min-w-0 flex-1 truncate">{source.config.name}</span>
          <span
            className={cn(
              'grid size-4 shrink-0 place-items-center rounded-full bg-foreground text-background',
              !selected && 'invisible',
            )}
          >
            <Check className="size-2.5" strokeWidth={3.5} />
          </span>
        </div>
      )}
    />
  )
}
