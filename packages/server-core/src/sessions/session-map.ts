import type { ManagedSession } from './managed-session'

/** Finds a session by its former ids too: whoever hasn't heard of a new id yet still gets through. */
export class SessionMap extends Map<string, ManagedSession> {
  private readonly newIds = new Map<string, string>()

  override get(id: string): ManagedSession | undefined {
    return super.get(id) ?? super.get(this.newIds.get(id) ?? id)
  }

  addFormerId(formerId: string, id: string): void {
    this.newIds.set(formerId, id)
  }

  /** For a session that is deleted: gives its former ids. */
  forgetFormerIds(id: string): string[] {
    const formerIds = [...this.newIds].flatMap(([formerId, newId]) => (newId === id ? [formerId] : []))
    for (const formerId of formerIds) this.newIds.delete(formerId)
    return formerIds
  }

  rename(oldId: string, managed: ManagedSession): void {
    this.delete(oldId)
    this.set(managed.id, managed)
    for (const [id, newId] of this.newIds) if (newId === oldId) this.newIds.set(id, managed.id)
    this.newIds.set(oldId, managed.id)
  }
}
