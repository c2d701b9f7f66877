/*
 * Draws the load-error screen with a fixed message and an inert retry, and the crash fallback
 * below it.
 */
import { SessionLoadErrorScreen } from '@/app/SessionLoadErrorScreen'
import { CrashFallback } from '@/main/CrashBoundary'

export default function SessionLoadError() {
  return (
    <>
      <div className="h-dvh">
        <SessionLoadErrorScreen message="ENOENT: no such file or directory" onRetry={() => {}} />
      </div>
      <CrashFallback />
    </>
  )
}
