import { buildChanged } from '../scripts/build.mjs'

/** The programs and pages that tests start, as the code stands now: also for a single test file, run alone. */
export async function setup(): Promise<void> {
  await buildChanged({ forTests: true })
}
