/*
 * Shows groups of items under headings, or one centred message in their place. The list looks into
 * its direct children to learn whether a group has items, and a group without items draws nothing.
 * Both count with `countItems`, so they agree on what is empty.
 */
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { Children, isValidElement, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { explainSourceError } from '@/components/info/authentication-hint'

export interface Info_GroupedListProps {
  loading?: boolean
  error?: string
  /**
   * Shown if no group has items. If left out, the list is drawn even then.
   */
  empty?: string
  /** Groups. */
  children?: ReactNode
}

export function Info_GroupedList({ loading, error, empty, children }: Info_GroupedListProps) {
  const { t } = useTranslation()
  // Groups must be direct children: inside a fragment, the groups themselves would be counted as
  // items.
  const hasItems = Children.toArray(children).some(
    (group) => isValidElement<Info_GroupedListGroupProps>(group) && countItems(group.props.children) > 0,
  )
  // Loading goes before an error, and an error before the groups, even if there are items.
  if (!loading && !error && (hasItems || !empty)) return <div className="divide-y">{children}</div>
  return (
    <div className="grid justify-items-center px-4 py-6 text-center text-sm text-muted-foreground">
      {loading ? (
        <Spinner />
      ) : error ? (
        explainSourceError(error, t('sourceInfo.authenticateToViewTools'))
      ) : (
        empty
      )}
    </div>
  )
}

const TINTS = {
  success: 'text-success-text',
  info: 'text-accent-text',
  warning: 'text-info-text',
  muted: 'text-muted-foreground',
}

export interface Info_GroupedListGroupProps {
  label: string
  variant?: keyof typeof TINTS
  /**
   * Printed as given, 0 included; it is not worked out from the items.
   */
  count?: number
  /** Items. Without any, nothing is shown. */
  children?: ReactNode
}

function Info_GroupedListGroup({ label, variant = 'muted', count, children }: Info_GroupedListGroupProps) {
  if (countItems(children) === 0) return null
  return (
    <section>
      <h4 className={cn('px-4 pt-3 pb-1 text-2xs font-semibold tracking-wide uppercase', TINTS[variant])}>
        {label}
        {count !== undefined && ` (${count})`}
      </h4>
      <ul className="divide-y divide-border/60">{children}</ul>
    </section>
  )
}

export interface Info_GroupedListItemProps {
  children: ReactNode
}

function Info_GroupedListItem({ children }: Info_GroupedListItemProps) {
  return <li className="px-4 py-2.5 text-sm">{children}</li>
}

/**
 * `toArray` drops null, undefined and booleans, so items left out by a condition don't count.
 */
const countItems = (children: ReactNode) => Children.toArray(children).length

Info_GroupedList.Group = Info_GroupedListGroup
Info_GroupedList.Item = Info_GroupedListItem
