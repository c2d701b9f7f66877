type Step = () => Promise<unknown>

/** How many times the baseline's time the measured one takes; each round compares the two on the machine of that moment. */
export async function compare(
  measured: Step,
  baseline: Step,
  rounds: number,
  calls: number,
): Promise<number> {
  const ratios: number[] = []
  for (let round = 0; round <= rounds; round++) {
    const ratio = (await time(measured, calls)) / (await time(baseline, calls))
    // The first round warms up.
    if (round > 0) ratios.push(ratio)
  }
  return ratios.sort((a, b) => a - b)[rounds >> 1]!
}

async function time(step: Step, calls: number): Promise<number> {
  const start = performance.now()
  for (let i = 0; i < calls; i++) await step()
  return performance.now() - start
}
