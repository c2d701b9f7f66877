interface LeftOut {
  isFolderAway?: true
  isTranscript?: true
  isElsewhere?: true
}

/** What happened to the user's files and schedules that they should hear of, wherever in this process it was noticed. */
export type StorageProblem =
  | { kind: 'damaged'; path: string; keptAs: string; isRestored?: boolean }
  /** Left as it is, for its user to mend. */
  | { kind: 'unreadable'; path: string }
  /**
   * What it holds is missing in its list: a chat, or a skill. Or the folder of a workspace is not there, or what was said in
   * one chat, or in all. Or another workspace lists the same chats.
   */
  | ({ kind: 'left-out'; path: string } & LeftOut)
  /** The app's configuration can't be read, or changed. Its last good copy stands in for it. */
  | { kind: 'copy-in-use'; path: string }
  /** Nothing can be written. Windows of earlier versions call the read-only one full, too. */
  | { kind: 'full'; isReadOnly?: true }
  /** Automations that were due while no server ran, by their names. */
  | { kind: 'missed'; names: string[] }

type Listener = (problem: StorageProblem) => void

const MAX_UNHEARD = 20

const listeners = new Set<Listener>()
/** Lists are made again and again. */
const leftOut = new Set<string>()
/** Noticed before anybody listened, as while a program starts. */
const unheard: StorageProblem[] = []

export function onStorageProblem(listener: Listener): () => void {
  listeners.add(listener)
  for (const problem of unheard.splice(0)) listener(problem)
  return () => void listeners.delete(listener)
}

export function tellStorageProblem(problem: StorageProblem): void {
  if (listeners.size === 0 && unheard.length < MAX_UNHEARD) unheard.push(problem)
  for (const listener of listeners) listener(problem)
}

/** For a list that goes on without a file that nobody can make sense of. Told once for each file. */
export function tellLeftOut(path: string, about: LeftOut = {}): void {
  if (leftOut.has(path)) return
  leftOut.add(path)
  tellStorageProblem({ kind: 'left-out', path, ...about })
}

export function isDiskFull(error: unknown): boolean {
  const { code } = error as NodeJS.ErrnoException
  return code === 'ENOSPC' || code === 'EDQUOT'
}

/** Called with what made a write fail. */
export function tellIfDiskIsFull(error: unknown): void {
  if (isDiskFull(error)) tellStorageProblem({ kind: 'full' })
  else if ((error as NodeJS.ErrnoException).code === 'EROFS')
    tellStorageProblem({ kind: 'full', isReadOnly: true })
}

/** For a write that ended early and raised nothing, which only a full disk does. */
export function diskFullError(path: string): Error {
  return Object.assign(new Error(`No space is left on the disk for ${path}`), { code: 'ENOSPC' })
}
