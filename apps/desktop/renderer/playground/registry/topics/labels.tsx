import type { LabelConfig } from '@lumet/shared/labels/label-types'
import { useState } from 'react'
import { LabelBadgeRow } from '@/components/labels/LabelBadgeRow'
import { entry } from '../entry'

const LABELS: LabelConfig[] = [
  { id: 'bug', name: 'Bug', color: { light: '#EF4444', dark: '#F87171' } },
  { id: 'priority', name: 'Priority', color: { light: '#F59E0B', dark: '#FBBF24' }, valueType: 'number' },
  { id: 'due-date', name: 'Due Date', color: { light: '#3B82F6', dark: '#60A5FA' }, valueType: 'date' },
  { id: 'sprint', name: 'Sprint', color: { light: '#8B5CF6', dark: '#A78BFA' }, valueType: 'string' },
  { id: 'feature', name: 'Feature', color: { light: '#10B981', dark: '#34D399' } },
  { id: 'estimate', name: 'Estimate', color: { light: '#EC4899', dark: '#F472B6' }, valueType: 'number' },
]
const APPLIED = [
  'bug',
  'priority::3',
  'due-date::2026-02-01',
  'sprint::Q1-Sprint-3',
  'feature',
  'estimate::5',
]

interface LabelsDemoProps {
  showValues: boolean
  labelCount: number
}

function LabelsDemo({ showValues, labelCount }: LabelsDemoProps) {
  const [applied, setApplied] = useState(() =>
    APPLIED.slice(0, Math.max(1, labelCount)).map((label) => (showValues ? label : label.split('::')[0]!)),
  )
  return (
    <div className="flex w-[500px] flex-col gap-3 rounded-lg border p-3 text-sm">
      <LabelBadgeRow sessionLabels={applied} labels={LABELS} onLabelsChange={setApplied} />
      <output className="text-xs text-muted-foreground">
        {applied.length} {applied.length === 1 ? 'label' : 'labels'} applied
      </output>
    </div>
  )
}

export const labelComponents = [
  entry({
    id: 'label-badge-row',
    name: 'LabelBadgeRow',
    category: 'Chat Inputs',
    description: 'The labels of a session, with their values',
    // Other values begin anew.
    component: (props: LabelsDemoProps) => <LabelsDemo key={JSON.stringify(props)} {...props} />,
    props: [
      { name: 'showValues', control: { type: 'boolean' }, defaultValue: true },
      {
        name: 'labelCount',
        control: { type: 'number', min: 1, max: APPLIED.length, step: 1 },
        defaultValue: 4,
      },
    ],
    variants: [
      { name: 'One', props: { labelCount: 1 } },
      { name: 'Many', props: { labelCount: APPLIED.length } },
      { name: 'Without values', props: { showValues: false } },
    ],
  }),
]
