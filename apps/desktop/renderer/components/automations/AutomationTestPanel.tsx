/*
 * Shows how a test stands: a spinner while it runs, then a notice of success or failure. Before
 * any test, it draws nothing.
 */
import { Spinner } from '@lumet/ui/controls/Spinner'
import { CircleCheck, CircleX } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Info_Alert } from '@/components/info/Info_Alert'
import type { TestResult } from '@/lib/automations/execution-entries'

/** How it went when the user tried an automation. */
export function AutomationTestPanel({ result }: { result: TestResult }) {
  if (result.state === 'idle') return null
  return (
    // It lasts from the start to the end, which is then read out, too.
    <div role="status">
      <Outcome {...result} />
    </div>
  )
}

/**
 * Any state other than running and success ends in the failure notice, so `idle` has to be sorted
 * out by the caller, as the panel does.
 */
function Outcome({ state, duration, stderr }: TestResult) {
  const { t } = useTranslation()
  if (state === 'running') {
    return (
      <p className="flex items-center gap-2 px-1 text-sm text-muted-foreground">
        <Spinner /> {t('automations.testRunning')}
      </p>
    )
  }
  // The duration is compared with undefined, so a test that took 0 milliseconds still shows "0ms".
  if (state === 'success') {
    return (
      <Info_Alert variant="success" icon={<CircleCheck />}>
        <Info_Alert.Title>
          {t('automations.testPassed')}
          {duration !== undefined && (
            <span className="ml-2 text-xs font-normal text-muted-foreground">{duration}ms</span>
          )}
        </Info_Alert.Title>
      </Info_Alert>
    )
  }
  // Without error output the title stands alone. Otherwise its line breaks are kept, and overlong
  // words wrap.
  return (
    <Info_Alert variant="error" icon={<CircleX />}>
      <Info_Alert.Title>{t('automations.testFailed')}</Info_Alert.Title>
      {stderr && (
        <pre className="mt-1 font-mono text-xs wrap-anywhere whitespace-pre-wrap text-destructive-text">
          {stderr}
        </pre>
      )}
    </Info_Alert>
  )
}
