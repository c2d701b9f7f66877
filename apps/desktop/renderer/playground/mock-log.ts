/**
 * Writes the mocks' calls to the console, and offers subscriptions that log their beginning and
 * end but never call back.
 */
export type Unsubscribe = () => void

export function log(operation: string, ...details: unknown[]): void {
  console.log(`[Playground] ${operation} called${details.length > 0 ? ':' : ''}`, ...details)
}

/** A subscription that nothing ever reaches. */
export function silentListener(operation: string): (callback: unknown) => Unsubscribe {
  return () => {
    console.log(`[Playground] ${operation} subscribed`)
    return () => console.log(`[Playground] ${operation} unsubscribed`)
  }
}
