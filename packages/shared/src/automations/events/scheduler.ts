import { Cron } from 'croner'

/** Calls back at the start of every minute of the machine's clock. Gives back its undo. */
export function startScheduler(onTick: (time: Date) => void): () => void {
  // Each minute is waited for by the clock anew, so that lateness never adds up.
  const clock = new Cron('* * * * *', { mode: '5-part' }, () => onTick(new Date()))
  return () => clock.stop()
}
