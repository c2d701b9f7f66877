/** A sign-in takes a few minutes; a code that comes later is refused by most servers, too. */
export const FLOW_TTL_MS = 5 * 60_000

/** Sign-ins that wait for their code, by their state. They live in memory only: they hold secrets. */
export class OAuthFlowStore<Flow> {
  private readonly flows = new Map<string, { flow: Flow; expiresAt: number }>()

  store(state: string, flow: Flow): void {
    for (const known of this.flows.keys()) this.getByState(known)
    this.flows.set(state, { flow, expiresAt: Date.now() + FLOW_TTL_MS })
  }

  getByState(state: string): Flow | undefined {
    const known = this.flows.get(state)
    if (known && Date.now() <= known.expiresAt) return known.flow
    this.flows.delete(state)
    return undefined
  }

  remove(state: string): void {
    this.flows.delete(state)
  }
}
