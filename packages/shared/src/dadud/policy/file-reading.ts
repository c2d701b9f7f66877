import { toPath } from './command-folders'
import { joinChoices } from './file-choice'
import { findListing, findNameFilter, mayPrint, takesListed } from './file-lists'
import { EVERYTHING, listSearches, type FilesBelow, type Search } from './file-search'
import { findChangedFolders } from './folder-changes'
import { findCopy } from './folder-copies'
import { findFolderReader, findSearch } from './folder-readers'

/** Each is held against all forbidden files; nobody needs more. */
const MOST_SEARCHES = 100

/** By such an option, `find` does something with each file. */
export const RUNS_COMMAND = /^-(exec|ok)(dir)?$/

interface CommandPlace {
  folders: readonly string[]
  hasInput: boolean
  /** What it prints goes to another command, not to who reads the answer. */
  isHeard: boolean
  /** By xargs, which puts names behind it. */
  isToldNames: boolean
  /** The command that it starts is read by itself. */
  isStarter: boolean
  isChange: boolean
}

/**
 * Follows which files below a folder the commands of a line read, copy, or list for others that read them. Of
 * `find . -type f | grep -v test | xargs cat`, the first lists some, the second leaves some of these out, and the third
 * prints the rest.
 */
export function followReading() {
  const searches = new Map<string, Search>()
  let listed: Search[] = []
  /** Whether this part of the line may print what it lists, or also what lies in a folder among that. */
  let printed: 'files' | 'folders' | undefined
  let isChanged = false
  /** How many were listed before the commands that pipes now join. */
  let listedBefore = 0

  const add = (found: readonly Search[]) => {
    for (const search of found) {
      const toText = (_: string, value: unknown) => (value instanceof RegExp ? value.source : value)
      // Who goes through more may go through all there is.
      if (searches.size < MOST_SEARCHES) searches.set(JSON.stringify(search, toText), search)
      else searches.set('', EVERYTHING)
    }
  }

  return {
    listSearches: () => [...searches.values()],

    /** A part is, for instance, a loop or commands joined by pipes: what one of them lists is for the others. */
    startPart() {
      printed = undefined
      isChanged = false
    },
    endPart() {
      if (printed) add(listed.map((search) => ({ ...search, takesFolders: printed === 'folders' })))
      if (isChanged) add(listed.map((search) => ({ ...search, takesFolders: true, isChange: true })))
      listed = []
    },

    /** Gives what ends the pipe. */
    startPipe() {
      const before = { listedBefore, printed }
      listedBefore = listed.length
      printed = undefined
      return () => {
        listedBefore = before.listedBefore
        if (before.printed && printed !== 'folders') printed = before.printed
      }
    },

    /** Gives the words that only say what is left out. */
    readCommand(command: readonly string[], place: CommandPlace): string[] {
      const line = place.isToldNames && listed.length > 0 ? [...command, '{}'] : command
      const filter = place.hasInput && !printed ? findNameFilter(line) : undefined
      const filtered = filter ? listed.slice(listedBefore) : []
      for (const one of filtered) one.choice = joinChoices(one.choice, filter!)
      const [search, copy] = [findSearch(line, place.hasInput), findCopy(command)]
      // A search, too, may name files for others.
      const listing = findListing(line) ?? search
      const isDeleting = command[0] === 'find' && command.includes('-delete')
      const locate = (below: FilesBelow | undefined) => {
        if (!below) return []
        if (place.folders.length >= MOST_SEARCHES) return [{ ...EVERYTHING }]
        return place.folders.flatMap((folder) => listSearches(below, (name) => toPath(name, folder)))
      }
      add([search, copy, findChangedFolders(command)].flatMap(locate))
      if (place.isHeard || isDeleting || command.some((word) => RUNS_COMMAND.test(word)))
        listed.push(...locate(listing))
      const isTaking = !place.isStarter && takesListed(line)
      isChanged ||= isDeleting || (isTaking && place.isChange)
      if (isTaking && mayPrint(line))
        printed = printed === 'folders' || findFolderReader(command) || copy ? 'folders' : 'files'
      const choices = [...new Set([search, copy, listing])].map((below) => below?.choice)
      return [...choices, filtered.length > 0 ? filter : undefined].flatMap((one) => one?.leavingOut ?? [])
    },
  }
}
