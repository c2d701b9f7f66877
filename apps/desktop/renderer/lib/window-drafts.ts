import type { SessionDraft } from '@lumet/shared/config/drafts/draft-types'
import { getKeyString, KEYS } from './local-storage'

interface StoredDrafts {
  workspaceId: string | null
  drafts: Record<string, SessionDraft>
}

/**
 * Keeps over reloads and restarts what no server has: the drafts of chats that have no session yet, and for a moment
 * those of all others.
 */
export interface WindowDrafts {
  /** What this window had before its reload, or what a closed window of the workspace has left. */
  load: () => Promise<Record<string, SessionDraft>>
  save: (draftId: string, draft: SessionDraft | undefined) => void
}

const PREFIX = `${getKeyString(KEYS.windowDrafts)}:`

export function createWindowDrafts(getWorkspaceId: () => string | null): WindowDrafts {
  let key: string | null = null
  let drafts: Record<string, SessionDraft> = {}
  let opening: Promise<void> | undefined

  const take = (chosen: string) => {
    key = chosen
    sessionStorage.setItem(PREFIX, chosen)
  }
  const open = async () => {
    key ??= sessionStorage.getItem(PREFIX)
    if (key) void hold(key)
    for (const left of key ? [] : Object.keys(localStorage)) {
      const isOfWorkspace = left.startsWith(PREFIX) && read(left)?.workspaceId === getWorkspaceId()
      // Something may have been typed meanwhile.
      if (isOfWorkspace && !key && (await hold(left, true)) && !key) take(left)
    }
    drafts = { ...(key && read(key)?.drafts), ...drafts }
  }
  return {
    async load() {
      await (opening ??= open())
      return drafts
    },
    save(draftId, draft) {
      if (!draft && !drafts[draftId]) return
      const { [draftId]: _previous, ...others } = drafts
      drafts = draft ? { ...others, [draftId]: draft } : others
      key ??= sessionStorage.getItem(PREFIX)
      if (!key) {
        take(PREFIX + crypto.randomUUID())
        void hold(key!)
      }
      const write = (kept: typeof drafts) =>
        localStorage.setItem(key!, JSON.stringify({ workspaceId: getWorkspaceId(), drafts: kept }))
      if (Object.keys(drafts).length === 0) return localStorage.removeItem(key!)
      try {
        write(drafts)
      } catch {
        // Pasted pictures can be larger than all that a page may store.
        write(Object.fromEntries(Object.entries(drafts).map(([id, { text }]) => [id, { text }])))
      }
    },
  }
}

/** Until the page is gone, so that no other window takes it. Says whether that was possible. */
function hold(key: string, ifAvailable = false): Promise<boolean> {
  return new Promise((resolve) => {
    void navigator.locks.request(key, { ifAvailable }, (lock) => {
      resolve(lock !== null)
      return lock && new Promise<void>(() => {})
    })
  })
}

function read(key: string): StoredDrafts | undefined {
  try {
    return (JSON.parse(localStorage.getItem(key) ?? 'null') as StoredDrafts | null) ?? undefined
  } catch {
    return undefined
  }
}
