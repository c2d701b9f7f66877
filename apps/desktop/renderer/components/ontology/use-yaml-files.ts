import { errorText } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import { useAtomValue } from 'jotai'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { getServerKey, windowWorkspaceAtom } from '@/atoms/window-state'
import { useRenewOld } from '@/hooks/use-renew-old'
import { joinChanges } from '@/lib/join-changes'
import { forgetBegunForm, keepBegunForm, readBegunForm } from '@/lib/storage/begun-forms'
import { get, KEYS, remove, set } from '@/lib/storage/local-storage'

export interface YamlFile {
  filename: string
  /** As it was loaded. */
  content: string
}

export interface YamlFolder {
  /** The workspace may have got another one a moment ago. */
  dataSourceId: string
  host: string
  database: string
}

export type SyncDirection = 'push' | 'pull'

/** What is kept while the user is elsewhere. */
interface Begun {
  files: YamlFile[]
  selected?: string
  /** By file name. */
  edits: ReadonlyMap<string, string>
  isSynced: boolean
}

/** What outlives the app: the edited files alone, since the browser's storage is small. */
interface StoredEdit extends YamlFile {
  text: string
}

const NOT_BOUND = 'No data source bound. Please bind a data source first.'

async function readFolder({ host, database }: Omit<YamlFolder, 'dataSourceId'>): Promise<YamlFile[]> {
  const api = window.desktopApi
  const folder = `${await api.getServerHomeDir()}/.orvan/ontology/${host}/${database}`
  // Also the copies that syncs have set aside over the months have it in their names.
  const found = await api.searchFiles(folder, '.yaml', 10_000)
  const wanted = found.filter(
    ({ type, name }) => type === 'file' && name.endsWith('.yaml') && name !== 'spec.yaml',
  )
  const files = await Promise.all(
    wanted.map(async ({ name, path }) => ({ filename: name, content: await api.readFile(path) })),
  )
  return files.filter(({ content }) => content !== '')
}

const textOr = (value: unknown, other: string) => (typeof value === 'string' && value ? value : other)

/** What a sync says of the single models: whether some failed, or were left out. */
export function describeSync(result: unknown): { error?: string; note?: string } {
  const { error, synced } = isRecord(result) ? result : {}
  if (error) return { error: typeof error === 'string' ? error : JSON.stringify(error) }
  const entries = Array.isArray(synced) ? synced.filter(isRecord) : []
  const list = (action: string, reason: string) =>
    entries
      .filter((entry) => entry.action === action)
      .map((entry) => `${textOr(entry.view, '?')} — ${textOr(entry[reason], 'unknown').slice(0, 200)}`)
  const failed = list('error', 'error')
  // Each by its name: the next sync puts all of them in place of what a colleague has changed.
  if (failed.length > 0) return { error: `${failed.length} view(s) failed: ${failed.join('; ')}` }
  const skipped = list('skipped', 'reason')
  const setAside = entries.flatMap(({ former_text: file }) => (typeof file === 'string' ? [file] : []))
  const notes = [
    ...(skipped.length > 0 ? [`${skipped.length} file(s) skipped: ${skipped.join('; ')}`] : []),
    ...(setAside.length > 0 ? [`Former texts are kept as ${setAside.join(', ')}`] : []),
  ]
  return notes.length > 0 ? { note: notes.join('. ') } : {}
}

/**
 * The semantic models of a database, as files of the workspace's server and as rows of the database. Who comes back to
 * unsaved edits finds all as it was, also the texts that they change. Mounted anew for another folder.
 */
export function useYamlFiles({ dataSourceId, host, database }: YamlFolder) {
  const server = getServerKey(useAtomValue(windowWorkspaceAtom))
  const form = `semantic models ${server} ${host}/${database}`
  const [begun] = useState(() => readBegunForm<Begun>(form))
  // The data source takes its models along to another address.
  const place = `${server} ${dataSourceId}/${database}`
  // Earlier versions kept edits without the server, and by the address.
  const [formerPlace, firstPlace] = [`${dataSourceId}/${database}`, `semantic models ${host}/${database}`]
  const [stored] = useState(() => {
    const former = get(KEYS.yamlEdits, get<StoredEdit[]>(KEYS.yamlEdits, [], firstPlace), formerPlace)
    return begun ? [] : get(KEYS.yamlEdits, former, place)
  })
  const [files, setFiles] = useState<YamlFile[]>(begun?.files ?? stored)
  const [selected, setSelected] = useState(begun?.selected ?? stored[0]?.filename)
  const [edits, setEdits] = useState(
    begun?.edits ?? new Map(stored.map(({ filename, text }) => [filename, text])),
  )
  const [isSynced, setIsSynced] = useState(begun?.isSynced ?? false)
  const [readAt, setReadAt] = useState<number>()
  const [busy, setBusy] = useState<'loading' | 'syncing' | 'saving'>()
  const [error, setError] = useState<string>()
  const [message, setMessage] = useState<string>()

  /** One thing at a time; what goes wrong is shown, and all else stays as it was. */
  async function work(kind: NonNullable<typeof busy>, task: () => Promise<void>): Promise<void> {
    setBusy(kind)
    setError(undefined)
    try {
      await task()
    } catch (failure) {
      setError(errorText(failure))
    } finally {
      setBusy(undefined)
    }
  }

  // Looked for again with each load, sync and save.
  const [differing, setDiffering] = useState<string[]>([])
  useEffect(() => {
    let isWanted = true
    const take = (found: string[]) => isWanted && setDiffering(found)
    if (files.length > 0) {
      const asked = window.desktopApi.findDifferingModels(database || undefined, dataSourceId)
      asked.then(take, () => take([]))
    }
    return () => {
      isWanted = false
    }
  }, [files, database, dataSourceId])

  const isDirty = ({ filename, content: text }: YamlFile) => (edits.get(filename) ?? text) !== text
  const edited = files.filter(isDirty).map(({ filename }) => filename)
  const hasEdits = edited.length > 0
  // What is stored without edits here belongs to another window.
  const hadEdits = useRef(false)
  useEffect(() => {
    if (hasEdits) {
      hadEdits.current = true
      keepBegunForm(form, { files, selected, edits, isSynced } satisfies Begun)
      const unsaved = files.flatMap(({ filename, content }): StoredEdit[] => {
        const text = edits.get(filename) ?? content
        return text === content ? [] : [{ filename, content, text }]
      })
      set(KEYS.yamlEdits, unsaved, place)
    } else {
      forgetBegunForm(form)
      if (hadEdits.current) remove(KEYS.yamlEdits, place)
      hadEdits.current = false
    }
    for (const earlier of [formerPlace, firstPlace]) remove(KEYS.yamlEdits, earlier)
  }, [form, place, formerPlace, firstPlace, hasEdits, files, selected, edits, isSynced])

  const take = (loaded: YamlFile[]) => {
    setFiles(loaded)
    setEdits(new Map())
    setSelected(loaded[0]?.filename)
  }

  const load = (show = take) =>
    work('loading', async () => {
      if (!host || !database) throw new Error(NOT_BOUND)
      show(await readFolder({ host, database }))
      setReadAt(Date.now())
    })

  /** Agents and colleagues may have changed them; only what the user edits stays as it was when that began. */
  const renew = (loaded: YamlFile[]) => {
    const all = [...loaded, ...files.filter(isDirty)]
    const shown = [...new Map(all.map((file) => [file.filename, file])).values()]
    setFiles(shown)
    setEdits(new Map([...edits].filter(([filename]) => edited.includes(filename))))
    setSelected((chosen) => (shown.find(({ filename }) => filename === chosen) ?? shown[0])?.filename)
  }
  const loadFirst = useEffectEvent(() => void load(renew))
  useEffect(() => loadFirst(), [])
  useRenewOld(busy ? undefined : readAt, () => void load(renew))

  const sync = (direction: SyncDirection) =>
    work('syncing', async () => {
      setMessage(undefined)
      const answer = await window.desktopApi.syncOntologyYaml(database || undefined, direction, dataSourceId)
      if (!answer.success) throw new Error(answer.error)
      const { error: failure, note } = describeSync(answer.result)
      try {
        const now = await readFolder({ host, database })
        if (direction === 'pull' && !failure) take(now)
        else renew(now)
      } finally {
        // Not before: until then, nothing can be typed.
        if (!failure) {
          setIsSynced(true)
          setMessage(note)
        }
      }
      if (failure) throw new Error(failure)
    })

  const loaded = files.find(({ filename }) => filename === selected)
  const content = loaded ? (edits.get(loaded.filename) ?? loaded.content) : ''

  // As they are when an answer comes: the user types on meanwhile.
  const editsNow = useRef(edits)
  useEffect(() => {
    editsNow.current = edits
  }, [edits])

  /** Another window or an agent may have changed the file since it was loaded. Then no sync helps, and a pull drops the edits. */
  async function takeNewest({ filename, content: base }: YamlFile): Promise<void> {
    const newest = (await readFolder({ host, database })).find((file) => file.filename === filename)
    if (!newest || newest.content === base) return
    const joined = joinChanges(base, editsNow.current.get(filename) ?? base, newest.content)
    const reason = `${filename} was not saved: it has been changed elsewhere since it was loaded`
    if (joined === undefined) {
      throw new Error(
        `${reason}, in the same lines. Copy your text, load the files again, and put your changes into the newest text.`,
      )
    }
    setFiles((known) => known.map((file) => (file.filename === filename ? newest : file)))
    setEdits((known) => new Map(known).set(filename, joined))
    throw new Error(`${reason}. Your changes now stand in the newest text: look at it, then save again.`)
  }

  const save = () =>
    work('saving', async () => {
      if (!loaded || !isDirty(loaded)) return
      setMessage(undefined)
      const { filename } = loaded
      const answer = await window.desktopApi.saveOntologyYaml(
        loaded.content,
        content,
        database || undefined,
        dataSourceId,
        filename,
      )
      if (!answer.success) throw new Error(answer.error)
      const isStored = answer.matched > 0
      if (!isStored && !answer.isInFile) {
        await takeNewest(loaded)
        throw new Error(`${filename} was not saved: its file is gone. Copy your text, and pull the newest.`)
      }
      setFiles((known) => known.map((file) => (file.filename === filename ? { filename, content } : file)))
      setMessage(`${filename} saved${isStored ? '' : ' to its file. Sync to bring it into the database.'}`)
    })

  return {
    files,
    selected,
    select: setSelected,
    content,
    edit: (text: string) => selected && setEdits((known) => new Map(known).set(selected, text)),
    edited,
    differing,
    canSave: loaded !== undefined && isDirty(loaded),
    isSynced,
    busy,
    error,
    message,
    load: () => load(),
    sync,
    save,
  }
}
