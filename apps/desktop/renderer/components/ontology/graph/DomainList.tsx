/*
 * Draws a column of buttons, one for each domain, with a heading that counts them. A press hands
 * the whole node to onOpen, and nothing is kept here between renders. The number beside a name
 * appears whenever a count is known, so a 0 is shown while a missing one leaves the place empty.
 */
import { compareNames } from '@lumet/shared/i18n/compare-names'
import type { OntologyGraphNode } from '@lumet/shared/protocol/contracts/ontology'
import { useTranslation } from 'react-i18next'
import { DOMAIN_COLOR } from './graph-looks'

interface DomainListProps {
  domains: OntologyGraphNode[]
  onOpen: (domain: OntologyGraphNode) => void
}

/** The domains beside the outline, those with the most tables first. */
export function DomainList({ domains, onOpen }: DomainListProps) {
  const { t } = useTranslation()
  // Makes a sorted copy, since the array belongs to the parent. A missing count ranks as 0, and a
  // difference of 0 falls through to the names: counts of 3, 8 and 3 put the 8 first and order the
  // other two by label.
  const sorted = domains.toSorted(
    (a, b) => (b.tableCount ?? 0) - (a.tableCount ?? 0) || compareNames(a.label, b.label),
  )
  return (
    <div className="flex flex-col p-2">
      <h2 className="px-2 py-1.5 text-xs font-semibold">
        {t('ontology.stat.domains')} ({domains.length})
      </h2>
      {sorted.map((domain) => (
        <button
          key={domain.id}
          type="button"
          title={domain.label}
          onClick={() => onOpen(domain)}
          className="flex items-center gap-2 rounded-md px-2 py-1.5 text-left text-sm hover:bg-foreground/5"
        >
          <span className="size-2 shrink-0 rounded-full" style={{ background: DOMAIN_COLOR }} />
          <span className="min-w-0 flex-1 truncate">{domain.label}</span>
          {domain.tableCount !== undefined && (
            <span className="rounded-full bg-foreground/7 px-1.5 text-xs text-muted-foreground tabular-nums">
              {domain.tableCount}
            </span>
          )}
        </button>
      ))}
    </div>
  )
}
