import type { LeavingMessage, SessionDraft } from '@lumet/shared/config/drafts/draft-types'
import { getKeyString, KEYS } from './local-storage'

export interface WindowDraft extends SessionDraft {
  leaving?: LeavingMessage[]
}

type Drafts = Record<string, WindowDraft>

interface StoredDrafts {
  workspaceId: string | null
  drafts: Drafts
  /** Their files lie aside. */
  hasFilesAside?: boolean
}

/**
 * Keeps over reloads and restarts what no server has: the drafts of chats that have no session yet, and for a moment
 * those of all others.
 */
export interface WindowDrafts {
  /** What this window had before its reload, or what a closed window of the workspace has left. */
  load: () => Promise<Drafts>
  /** For a window that enters another workspace with nothing of its own: what a closed window of that one has left. */
  takeLeft: () => Promise<Drafts>
  save: (draftId: string, draft: WindowDraft | undefined) => void
}

const MAX_TRIES = 20
const RETRY_MS = 50
const PREFIX = `${getKeyString(KEYS.windowDrafts)}:`

export function createWindowDrafts(getWorkspaceId: () => string | null): WindowDrafts {
  let key: string | null = null
  let drafts: Drafts = {}
  let opening: Promise<void> | undefined
  let filesAside: SessionDraft['attachments'][] = []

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
    const stored = key ? read(key) : undefined
    if (stored?.hasFilesAside) filesAside = [undefined]
    drafts = { ...(stored && (await addFiles(key!, stored))), ...drafts }
  }
  return {
    async load() {
      await (opening ??= open())
      return drafts
    },
    async takeLeft() {
      await opening
      if (Object.keys(drafts).length > 0) return {}
      key = null
      sessionStorage.removeItem(PREFIX)
      await (opening = open())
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
      const write = (stored: Omit<StoredDrafts, 'workspaceId'>) =>
        localStorage.setItem(key!, JSON.stringify({ workspaceId: getWorkspaceId(), ...stored }))
      try {
        if (Object.keys(drafts).length === 0) localStorage.removeItem(key!)
        else write({ drafts })
        if (filesAside.length > 0) void putAside(key!, undefined)
        filesAside = []
      } catch {
        // Pasted pictures can be larger than all that fits there.
        const texts = Object.entries(drafts).map(
          ([id, { text, leaving }]) => [id, { text, leaving }] as const,
        )
        write({ drafts: Object.fromEntries(texts), hasFilesAside: true })
        const files = Object.values(drafts).map(({ attachments }) => attachments)
        if (files.length === filesAside.length && files.every((each, i) => each === filesAside[i])) return
        filesAside = files
        void putAside(key!, drafts)
      }
    },
  }
}

/** Until the page is gone, so that no other window takes it. Says whether that was possible. */
async function hold(key: string, ifAvailable = false): Promise<boolean> {
  for (let tries = 0; tries < MAX_TRIES; tries++) {
    try {
      return await lock(key, ifAvailable)
    } catch {
      // The browser loses what it is asked for while it opens the pet's window.
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS))
    }
  }
  return false
}

const lock = (key: string, ifAvailable: boolean) =>
  new Promise<boolean>((resolve, reject) => {
    const request = navigator.locks.request(key, { ifAvailable }, (held) => {
      resolve(held !== null)
      return held && new Promise<void>(() => {})
    })
    request.catch(reject)
  })

function read(key: string): StoredDrafts | undefined {
  try {
    return (JSON.parse(localStorage.getItem(key) ?? 'null') as StoredDrafts | null) ?? undefined
  } catch {
    return undefined
  }
}

async function addFiles(key: string, { drafts, hasFilesAside }: StoredDrafts): Promise<Drafts> {
  if (!hasFilesAside) return drafts
  const answer = await caches.match(`/${key}`).catch(() => undefined)
  const aside = (await answer?.json().catch(() => undefined)) as Drafts | undefined
  return Object.fromEntries(Object.entries(drafts).map(([id, draft]) => [id, { ...aside?.[id], ...draft }]))
}

let lastPut: Promise<unknown> = Promise.resolve()

/** One after the other, so that the last ones stay. */
function putAside(key: string, drafts: Drafts | undefined): Promise<unknown> {
  const put = async () => {
    const cache = await caches.open(PREFIX)
    await (drafts ? cache.put(`/${key}`, new Response(JSON.stringify(drafts))) : cache.delete(`/${key}`))
  }
  return (lastPut = lastPut
    .then(put)
    .catch((error: unknown) => console.warn('[drafts] The window could not keep the files of', key, error)))
}
