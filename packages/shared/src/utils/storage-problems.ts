/** What happened to the user's files that they should hear of, wherever in this process it was noticed. */
export type StorageProblem = { kind: 'damaged'; path: string; keptAs: string } | { kind: 'full' }

type Listener = (problem: StorageProblem) => void

const listeners = new Set<Listener>()

export function onStorageProblem(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function tellStorageProblem(problem: StorageProblem): void {
  for (const listener of listeners) listener(problem)
}
