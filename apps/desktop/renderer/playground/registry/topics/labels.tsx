import { getDefaultLabelConfig } from '@lumet/shared/labels/default-labels'
import { useState } from 'react'
import { LabelBadgeRow } from '@/components/labels/LabelBadgeRow'
import { entry } from '../entry'

const { labels } = getDefaultLabelConfig()

function LabelsDemo({ sessionLabels }: { sessionLabels: string }) {
  const [applied, setApplied] = useState(sessionLabels.split(' '))
  return <LabelBadgeRow sessionLabels={applied} labels={labels} onLabelsChange={setApplied} />
}

export const labelComponents = [
  entry({
    id: 'label-badge-row',
    name: 'LabelBadgeRow',
    category: 'Session List',
    description: 'The labels of a session, with their values',
    component: LabelsDemo,
    mockData: () => ({ sessionLabels: 'bug priority::3 project' }),
  }),
]
