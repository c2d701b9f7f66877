/** One listener that throws must not keep the event from the others. */
export function callEach<A extends unknown[]>(callbacks: Iterable<(...args: A) => void>, ...args: A): void {
  for (const callback of [...callbacks]) {
    try {
      callback(...args)
    } catch (error) {
      console.error('[WsRpc] A listener failed:', error)
    }
  }
}
