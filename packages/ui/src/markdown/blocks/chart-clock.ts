import { isRecord } from '@lumet/core/is-record'

/** As databases and logs write a moment: 2024-10-27 02:30:00.5+02. */
const WRITTEN =
  /^(?<day>\d{4}[-/]\d\d[-/]\d\d)(?:[ T](?<minute>\d\d:\d\d)(?::(?<second>\d\d)(?:[.,](?<part>\d+))?)?(?:(?<utc>Z)|(?<hours>[+-]\d\d)(?::?(?<minutes>\d\d))?)?)?$/

const MINUTE_MS = 60_000

/** `offset` says by how many minutes the clock is ahead of UTC by which it is written, if the text does. */
function readWritten(text: string) {
  const found = WRITTEN.exec(text)?.groups
  if (!found) return undefined
  const { day, minute, second = '00', part = '', utc, hours, minutes = '0' } = found
  // The chart would take .5 for five milliseconds.
  const parts = part.slice(0, 3).padEnd(3, '0')
  const offset = utc ? 0 : hours ? Number(hours) * 60 + Number(hours[0] + minutes) : undefined
  return {
    moment: `${day!.replaceAll('/', '-')}T${minute ?? '00:00'}:${second}.${parts}`,
    isDay: !minute,
    offset,
  }
}

export const offsetOf = (text: string): number | undefined => readWritten(text)?.offset

/** As the chart reads it. With a clock, as this one tells the moment: the chart then counts as in UTC. */
export function writeMoment(text: string, clock?: number): string {
  const written = readWritten(text)
  if (!written || (written.isDay && clock === undefined)) return text
  const { moment, offset } = written
  if (offset === undefined && clock === undefined) return moment
  const behind = offset === undefined ? 0 : offset - (clock ?? 0)
  const told = new Date(Date.parse(`${moment}Z`) - behind * MINUTE_MS)
  return isNaN(+told) ? moment : told.toISOString()
}

export const isWithinDay = (moment: Date) => moment.getHours() + moment.getMinutes() + moment.getSeconds() > 0

/**
 * The clock by which a chart tells its moments, in minutes ahead of UTC, or none for the reader's own. It is that by which
 * they are written, so that a table beside the chart and the text around it name the same hours. Those without an offset
 * may come from a clock that knows no summer time: by the reader's own, an hour of a night in spring would lie upon the
 * next one, and in autumn one would seem to be missing.
 */
export function findClock(places: unknown[]): number | undefined {
  if (!places.every((place) => typeof place === 'string' && WRITTEN.test(place))) return undefined
  const told = (places as string[]).filter((place) => offsetOf(place) !== undefined)
  if (told.length === 0) return 0
  const offsets = told.map(offsetOf)
  const moments = told.map((place) => new Date(writeMoment(place)))
  const areReaders = moments.every((moment, i) => -moment.getTimezoneOffset() === offsets[i])
  // Beside moments of a database, those without an offset were turned to the reader's clock by a query.
  if (areReaders || told.length < places.length) return undefined
  // A database in UTC writes a day of the reader's as 22:00 of the day before.
  if (!moments.some(isWithinDay)) return undefined
  return new Set(offsets).size === 1 ? offsets[0] : 0
}

/** Who reads an hour of another clock than the own one must know it. */
export function nameClock(axis: unknown, clock: number): unknown {
  if (Array.isArray(axis)) return axis.map((each) => nameClock(each, clock))
  if (!isRecord(axis)) return axis
  const ahead = new Date(Math.abs(clock) * MINUTE_MS).toISOString().slice(11, 16)
  const name = clock === 0 ? 'UTC' : `UTC${clock < 0 ? '−' : '+'}${ahead}`
  const own = typeof axis.name === 'string' ? axis.name : ''
  const names = own.includes(name) ? [own] : [own, name]
  // At its end, the name would seem to be the unit of a second axis.
  return { nameLocation: 'middle', nameGap: 28, ...axis, name: names.filter(Boolean).join(' · ') }
}
