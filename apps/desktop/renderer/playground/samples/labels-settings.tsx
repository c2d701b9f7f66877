/*
 * Shows the label settings page with a small label tree. A helper without output writes the labels
 * into the store from below the provider, so that it reaches the same store as the page.
 */
import { useSetAtom } from 'jotai'
import { useEffect } from 'react'
import { labelsAtom } from '@/atoms/page-cells'
import { LabelsSettingsPage } from '@/pages/settings/LabelsSettingsPage'
import { PlaygroundAppShellProvider } from '../PlaygroundAppShellProvider'

/** In the app this page waits until labels are offered. */
export default function LabelsSettings() {
  return (
    <PlaygroundAppShellProvider>
      <Labels />
      <div className="h-dvh">
        <LabelsSettingsPage />
      </div>
    </PlaygroundAppShellProvider>
  )
}

function Labels() {
  const setLabels = useSetAtom(labelsAtom)
  useEffect(() => {
    // With the second rule, 'due 2026-01-30' captures '2026-01-30' as the value. The word
    // boundaries in the first keep 'northern' from matching.
    setLabels([
      {
        id: 'customers',
        name: 'Customers',
        color: 'accent',
        children: [{ id: 'north', name: 'North', autoRules: [{ pattern: '\\bnorth\\b' }] }],
      },
      {
        id: 'due',
        name: 'Due',
        valueType: 'date',
        autoRules: [{ pattern: 'due (\\S+)', valueTemplate: '$1', description: 'Dates after "due"' }],
      },
    ])
  }, [setLabels])
  return null
}
