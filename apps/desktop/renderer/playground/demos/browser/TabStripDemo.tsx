/*
 * Shows the browser tab strip in a row like that of the window, with either the app's own browsers
 * or a list of samples. The mode and the presence of the browser channel decide between them.
 * Where live data is asked for without that channel, a note takes the place of the strip. With
 * samples, a line above the strip counts their states.
 */
import { BrowserTabStrip } from '@/components/browser/BrowserTabStrip'
import { useBrowserInstances } from '@/components/browser/use-browser-instances'
import { SAMPLE_INSTANCES, type SampleInstances } from './sample-instances'

export interface TabStripDemoProps {
  mode: 'auto' | 'live' | 'mock'
  /**
   * Has no effect on what is shown while the data is live.
   */
  mockPreset: SampleInstances
  activeSessionId: string
}

/** The strip as it stands at the end of the window's top row. */
export function TabStripDemo({ mode, mockPreset, activeSessionId }: TabStripDemoProps) {
  const hasBrowsers = window.desktopApi.isChannelAvailable('browser-pane:list')
  // Auto follows the channel. Live holds even without it, which leads to the note below, and mock
  // keeps to the samples even where the channel is there.
  const isLive = mode === 'live' || (mode === 'auto' && hasBrowsers)
  const samples = SAMPLE_INSTANCES[mockPreset]
  return (
    <section className="flex w-full max-w-[900px] flex-col gap-3 rounded-lg border p-4 text-sm">
      <header className="flex justify-between gap-4">
        <h3 className="font-medium">Top Bar Browser Strip</h3>
        <span className="text-muted-foreground">
          {isLive ? 'Live data from browser registry' : 'Mock preview states'}
        </span>
      </header>
      {isLive && !hasBrowsers ? (
        <p className="text-muted-foreground">
          Only the desktop app has live pages. Choose Auto or Mock to look at the strip here.
        </p>
      ) : (
        <>
          {!isLive && <p className="text-xs text-muted-foreground">{countStates(samples)}</p>}
          <div className="flex h-12 items-center justify-end rounded-md bg-foreground/3 px-3">
            {isLive ? (
              <LiveStrip activeSessionId={activeSessionId} />
            ) : (
              <BrowserTabStrip activeSessionId={activeSessionId} instancesOverride={samples} />
            )}
          </div>
          <p className="text-xs text-muted-foreground">
            Accent 1px border indicates a browser currently controlled by an agent.
          </p>
        </>
      )}
    </section>
  )
}

/**
 * A hook cannot be called in a branch of TabStripDemo, so this one has a component of its own,
 * mounted for live data only. The hook's result is not used here, and the strip gets no override.
 */
function LiveStrip({ activeSessionId }: { activeSessionId: string }) {
  useBrowserInstances()
  return <BrowserTabStrip activeSessionId={activeSessionId} />
}

/**
 * The default preset gives "5 tabs • 1 loading • 1 hidden • 1 agent-controlled". One tab can count
 * more than once, as its second one does for loading and agent-controlled, so the figures need not
 * add up to the number of tabs.
 */
function countStates(instances: (typeof SAMPLE_INSTANCES)[SampleInstances]): string {
  const count = (isCounted: (instance: (typeof instances)[number]) => boolean) =>
    instances.filter(isCounted).length
  return [
    `${instances.length} tabs`,
    `${count(({ isLoading }) => isLoading)} loading`,
    `${count(({ isVisible }) => !isVisible)} hidden`,
    `${count(({ dadudControlActive }) => dadudControlActive)} agent-controlled`,
  ].join(' • ')
}
