/*
 * Stops drop and change events that carry files before the page's own listeners hear them, and
 * dispatches replacements once the paths are known. Until then an event's files wait in `lookups`
 * under a running number: the main process reads them through `file` and answers through
 * `filePaths`. That stores the paths in `known`, from which `getFilePath` answers at once.
 */
import type { PageReceiver } from './page-protocol'

interface Lookup {
  files: File[]
  finish: (paths: (string | null)[]) => void
}

/**
 * Learns the paths of the files that the user drops or picks. Only the main process can look them up,
 * which takes a moment, while pages ask for them at once: so each event waits until its paths are known.
 */
export function trackPickedFiles(
  requestPaths: (id: number, count: number) => void,
): Pick<PageReceiver, 'file' | 'filePaths'> & { getFilePath: (file: File) => string | null } {
  const known = new WeakMap<File, string>()
  const lookups = new Map<number, Lookup>()
  // Replacements pass the same window listeners as the events they stand for. Without this mark
  // they would be held back again, without end.
  const released = new WeakSet<Event>()
  let lastId = 0

  const holdBack = (event: Event, files: File[], again: () => Event) => {
    event.preventDefault()
    event.stopImmediatePropagation()
    const target = event.composedPath()[0] ?? document
    const id = ++lastId
    const finish = (paths: (string | null)[]) => {
      // The paths are stored before the event goes out, since a listener of the page may ask for
      // them right away. A file whose path is null stays unknown.
      files.forEach((file, i) => {
        if (paths[i]) known.set(file, paths[i])
      })
      const next = again()
      released.add(next)
      target.dispatchEvent(next)
    }
    lookups.set(id, { files, finish })
    requestPaths(id, files.length)
  }

  addEventListener(
    'drop',
    (event) => {
      const files = [...(event.dataTransfer?.files ?? [])]
      if (released.has(event) || files.length === 0) return
      // The browser empties the event's own record when the event is over.
      const dataTransfer = copyDataTransfer(event.dataTransfer!)
      // The old event serves as the init of the new one. The copy is a plain object, which the
      // constructor would not take as a DataTransfer, so it is laid over the getter afterwards.
      holdBack(event, files, () =>
        Object.defineProperty(new DragEvent('drop', event), 'dataTransfer', { value: dataTransfer }),
      )
    },
    true,
  )
  addEventListener(
    'change',
    (event) => {
      const input = event.composedPath()[0]
      const files = input instanceof HTMLInputElement ? [...(input.files ?? [])] : []
      if (released.has(event) || files.length === 0) return
      holdBack(event, files, () => new Event('change', { bubbles: true, composed: event.composed }))
    },
    true,
  )
  return {
    getFilePath: (file) => known.get(file) ?? null,
    // Works only until `filePaths` has answered for the id; after that the lookup is gone and this
    // throws.
    file: (id, index) => lookups.get(id)!.files[index]!,
    filePaths(id, paths) {
      const lookup = lookups.get(id)
      lookups.delete(id)
      lookup?.finish(paths)
    },
  }
}

function copyDataTransfer(source: DataTransfer): object {
  const texts = new Map(source.types.map((type) => [type, source.getData(type)]))
  const items = [...source.items].map((item) => {
    const [file, entry] = [item.getAsFile(), item.webkitGetAsEntry()]
    const text = texts.get(item.type) ?? ''
    return {
      kind: item.kind,
      type: item.type,
      getAsFile: () => file,
      webkitGetAsEntry: () => entry,
      getAsString: (take: (text: string) => void) => take(text),
    }
  })
  return {
    files: source.files,
    items,
    types: source.types,
    dropEffect: source.dropEffect,
    effectAllowed: source.effectAllowed,
    getData: (type: string) => texts.get(type) ?? '',
  }
}
