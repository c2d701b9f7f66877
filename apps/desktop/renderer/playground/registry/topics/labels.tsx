/*
 * Registers a playground entry for a label badge row whose applied labels can be edited in place.
 * Controls and variants supply the props, the preview turns them into a starting list of label
 * ids, and from then on the row's own changes drive that list and the count beneath it. The props
 * shape the list at mount alone, which is why the entry keys the preview by their JSON.
 */
import { useState } from 'react'
import { LabelBadgeRow } from '@/components/labels/LabelBadgeRow'
import { SAMPLE_LABELS } from '../../demos/chat/sample-labels'
import { entry } from '../entry'
import { flag, number } from '../prop-controls'

/**
 * Keyed by label id. An id without an entry here stays a bare label even when values are shown.
 */
const VALUES: Record<string, string> = {
  priority: '3',
  estimate: '5',
  'due-date': '2026-02-01',
  sprint: 'Q1-Sprint-3',
}

interface LabelBadgeRowPlaygroundProps {
  showValues: boolean
  labelCount: number
}

function LabelBadgeRowPlayground({ showValues, labelCount }: LabelBadgeRowPlaygroundProps) {
  // Math.max keeps one label for a count of zero or less, and slice stops at the end of the
  // samples for a count too large. With showValues on, the id priority becomes "priority::3".
  const [applied, setApplied] = useState(() =>
    SAMPLE_LABELS.slice(0, Math.max(1, labelCount)).map(({ id }) =>
      showValues && VALUES[id] ? `${id}::${VALUES[id]}` : id,
    ),
  )
  return (
    <div className="flex w-[500px] flex-col gap-3 rounded-lg border bg-navigator p-3 text-sm">
      <LabelBadgeRow sessionLabels={applied} labels={SAMPLE_LABELS} onLabelsChange={setApplied} />
      <p className="rounded-md bg-input p-3 text-muted-foreground">Message...</p>
      <output className="text-xs text-muted-foreground">
        {applied.length} label{applied.length !== 1 && 's'} applied
      </output>
    </div>
  )
}

export const labelBadgeComponents = [
  entry({
    id: 'label-badge-row-standalone',
    name: 'LabelBadgeRow (Standalone)',
    category: 'Chat Parts',
    description:
      'Standalone label badge row primitive. Note: this is not the stacked ActiveOptionBadges label rendering used by ChatInputZone.',
    // Other values begin anew.
    component: (props: LabelBadgeRowPlaygroundProps) => (
      <LabelBadgeRowPlayground key={JSON.stringify(props)} {...props} />
    ),
    props: [
      flag('showValues', 'Whether valued labels show their typed values', true),
      number('labelCount', 'Number of labels to display (1-6)', 4, { min: 1, max: 6, step: 1 }),
    ],
    variants: [
      {
        name: 'Single boolean label',
        description: 'One label without a value',
        props: { showValues: false, labelCount: 1 },
      },
      {
        name: 'Mixed labels with values',
        description: 'Multiple labels — some boolean, some with number/date/string values',
        props: { showValues: true, labelCount: 4 },
      },
      {
        name: 'Many labels (wrap)',
        description: 'Six labels to demonstrate flex-wrap behavior',
        props: { showValues: true, labelCount: 6 },
      },
      {
        name: 'All boolean',
        description: 'Multiple labels without values',
        props: { showValues: false, labelCount: 4 },
      },
    ],
  }),
]
