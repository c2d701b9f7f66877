/*
 * Two lookup tables give a source's type and its connection status a translation key and colour
 * classes. The texts are keys, so whoever draws a badge has to translate them.
 */
import type { SourceConnectionStatus } from '@/lib/source-connection'

interface Badge {
  textKey: string
  colorClass: string
}

const MUTED = 'bg-foreground/5 text-foreground/60'

/**
 * Any string may be looked up here, and an unlisted type gives `undefined`. The status table below
 * must name every status to compile.
 */
export const SOURCE_TYPE_BADGES: Record<string, Badge | undefined> = {
  mcp: { textKey: 'sourcesList.typeMcp', colorClass: 'bg-accent/10 text-accent-text' },
  api: { textKey: 'sourcesList.typeApi', colorClass: 'bg-success/10 text-success-text' },
  local: { textKey: 'sourcesList.typeLocal', colorClass: 'bg-foreground/7 text-foreground/80' },
}

/** A source that is connected needs no word. */
export const SOURCE_STATUS_BADGES: Record<SourceConnectionStatus, Badge | undefined> = {
  connected: undefined,
  needs_auth: { textKey: 'sourcesList.statusAuthRequired', colorClass: 'bg-info/10 text-info-text' },
  failed: {
    textKey: 'sourcesList.statusDisconnected',
    colorClass: 'bg-destructive/10 text-destructive-text',
  },
  untested: { textKey: 'sourcesList.statusNotTested', colorClass: MUTED },
  local_disabled: { textKey: 'sourcesList.statusDisabled', colorClass: MUTED },
}
