import { isMac, isWindows } from '@/lib/platform'
import { getBrowserLiveFxCornerRadii, getLiveFxStyle } from './live-fx-border'

const PLATFORM = isMac ? 'darwin' : isWindows ? 'win32' : 'linux'

/** Lies over the page while an agent works in it, so that the user's clicks don't come between. */
export function AgentAtWork({ label }: { label: string }) {
  return (
    <div
      role="status"
      className="live-effect absolute inset-0 cursor-not-allowed animate-fade-in"
      style={{ ...getLiveFxStyle(), ...getBrowserLiveFxCornerRadii(PLATFORM) }}
    >
      <span className="absolute top-2 right-2 max-w-4/5 truncate rounded-md bg-slate-950/82 px-2 py-1 text-[11px] text-cyan-50/95 backdrop-blur-xs">
        {label}
      </span>
    </div>
  )
}
