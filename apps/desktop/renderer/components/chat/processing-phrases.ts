/** What the working line says while there is nothing more exact to say. */
export const PROCESSING_MESSAGE_KEYS = [
  'thinking',
  'pondering',
  'contemplating',
  'reasoning',
  'processing',
  'computing',
  'considering',
  'reflecting',
  'deliberating',
  'cogitating',
  'ruminating',
  'musing',
  'workingOnIt',
  'onIt',
  'crunching',
  'brewing',
  'connectingDots',
  'mullingItOver',
  'deepInThought',
  'hmm',
  'letMeSee',
  'oneMoment',
  'holdOn',
  'bearWithMe',
  'justASec',
  'hangTight',
  'gettingThere',
  'almost',
  'working',
  'busyBusy',
  'whirring',
  'churning',
  'percolating',
  'simmering',
  'cooking',
  'baking',
  'stirring',
  'spinningUp',
  'warmingUp',
  'revving',
  'buzzing',
  'humming',
  'ticking',
  'clicking',
  'whizzing',
  'zooming',
  'zipping',
  'chugging',
  'trucking',
  'rolling',
].map((name) => `chat.processing.${name}`)

/** Another one than the given. */
export function pickPhrase(current?: number): number {
  // Math.random stays below 1, so the index runs from 0 to the length less one.
  const index = Math.floor(Math.random() * PROCESSING_MESSAGE_KEYS.length)
  // Draws again until the index differs, which needs a list of at least two. Without `current` the
  // first draw stands.
  return index === current ? pickPhrase(current) : index
}

/**
 * Expects whole seconds: 59 gives '59s', 60 gives '1:00' and 125 gives '2:05'. There are no hours,
 * so 3600 gives '60:00'.
 */
export function formatElapsed(seconds: number): string {
  if (seconds < 60) return `${seconds}s`
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}
