import { getChosenTimeZone } from '../config/preferences/preferences'
import { isTimeZone } from '../utils/time-zone'

/** Tells the model where it works, and whether the user chose that folder. */
export function getWorkingDirectoryContext(workingDirectory?: string, isSessionRoot = false): string {
  if (!workingDirectory) return ''
  const folder = `<working_directory>${workingDirectory}</working_directory>`
  return `${folder}\n\n${describeFolder(isSessionRoot)}`
}

function describeFolder(isSessionRoot: boolean): string {
  if (isSessionRoot) {
    return `<working_directory_context>
This is the session's root folder (default). It contains session files (conversation history, plans, attachments) - not a code repository.
You can access any files the user attaches here. If the user wants to work with a code project, they can set a working directory via the UI or provide files directly.
</working_directory_context>`
  }
  return `<working_directory_context>The user explicitly selected this as the working directory for this session.</working_directory_context>`
}

/** The server may stand elsewhere than the user, for whom a new day begins at another time. */
function findTimeZone(ownZone?: string, writersZone?: string): string {
  const givenZone = [ownZone, writersZone].find((zone) => zone && isTimeZone(zone))
  return givenZone ?? getChosenTimeZone() ?? Intl.DateTimeFormat().resolvedOptions().timeZone
}

/** As the user's calendar and clock show it. */
export function tellTime(time: number, ownZone?: string, writersZone?: string): string {
  return new Date(time).toLocaleString('en-US', {
    timeZone: findTimeZone(ownZone, writersZone),
    weekday: 'long',
    year: 'numeric',
    month: 'long',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    hour12: true,
    timeZoneName: 'short',
  })
}

export function getDateTimeContext(ownZone?: string, writersZone?: string): string {
  const now = tellTime(Date.now(), ownZone, writersZone)
  // Databases take "GMT+8" for eight hours behind, and know nothing of summer time by it.
  return `**USER'S DATE AND TIME: ${now}** - ALWAYS use this as the authoritative current date/time. Ignore any other date information. In SQL, name the time zone ${findTimeZone(ownZone, writersZone)}.`
}
