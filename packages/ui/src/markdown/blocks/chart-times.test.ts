/*
 * Checks how points, marks and axis limits of a chart over time are turned into texts or counts
 * that the axis reads alike for all of them. Most tests pass a small option to alongTime and
 * compare the moments, their order, the name of the axis and useUTC. The tests of zones set TZ for
 * the whole process, so it is put back after each test.
 */
import { afterEach, expect, it } from 'vitest'
import { alongTime, nameTimes } from './chart-times'

// On this night the clock repeats an hour, so the written times don't tell the order: 02:15+01 is
// 01:15 in UTC and comes after 02:45:00.5+02, which is 00:45. Only sorting by the moment itself
// gives the expected line.
it('runs a line along its time, through moments as databases write them', () => {
  const data = [
    ['2024-10-27 02:15:00+01', 3],
    { value: ['2024-10-27 02:30:00+02', 1] },
    ['2024-10-27 02:45:00.5+02', 2],
    ['2024-10-27 10:15:00+05:30', 4],
  ]
  const markLine = { data: [{ xAxis: '2024-10-27 02:20:00+01' }] }
  const series = [{ type: 'line', data, markLine }]
  expect(alongTime({ xAxis: { type: 'time' }, series })).toMatchObject({
    xAxis: { name: 'UTC' },
    useUTC: true,
    series: [
      {
        data: [
          { value: ['2024-10-27T00:30:00.000Z', 1] },
          ['2024-10-27T00:45:00.500Z', 2],
          ['2024-10-27T01:15:00.000Z', 3],
          ['2024-10-27T04:45:00.000Z', 4],
        ],
        markLine: { data: [{ name: '2024-10-27 02:20:00+01', xAxis: '2024-10-27T01:20:00.000Z' }] },
      },
    ],
  })
  const named = { xAxis: { type: 'category' }, series }
  expect(alongTime(named)).toBe(named)
})

const ownZone = process.env.TZ
// process.env turns whatever is assigned into text, so undefined would become the word; a variable
// that wasn't set before has to be deleted.
afterEach(() => {
  process.env.TZ = ownZone ?? ''
  if (ownZone === undefined) delete process.env.TZ
})

// With a name, the written clock is kept and drawn as if it were UTC: 12:30+05:30 becomes 12:30Z.
// Without one, the true moment stays and the reader's zone applies: 12:30+02 becomes 10:30Z. In
// the last case 22:00 in June and 23:00 in January are both midnight in Berlin.
it.each([
  // As the table beside it shows them, whose database is not in Berlin.
  [['2026-06-21 12:30:00+00', '2026-01-01 12:30:00Z'], 'UTC', '2026-06-21T12:30:00.000Z'],
  [['2026-06-21 12:30+05:30', '2026-06-21 13:30+05:30'], 'UTC+05:30', '2026-06-21T12:30:00.000Z'],
  [['2026-06-21 12:30:00-03'], 'UTC−03:00', '2026-06-21T12:30:00.000Z'],
  [['2026-06-21 10:30:00+00', '2026-06-21 12:30:00'], undefined, '2026-06-21T10:30:00.000Z'],
  // The reader's own, and the days as the reader has them.
  [['2026-06-21 12:30:00+02', '2026-01-01 12:30:00+01'], undefined, '2026-06-21T10:30:00.000Z'],
  [['2026-06-20 22:00:00+00', '2026-01-01 23:00:00+00'], undefined, '2026-06-20T22:00:00.000Z'],
])(
  'draws %j by the clock by which they are written, and names another than the own',
  (moments, name, first) => {
    process.env.TZ = 'Europe/Berlin'
    const series = { type: 'bar', data: moments.map((moment) => [moment, 5]) }
    const drawn = alongTime({ xAxis: { type: 'time' }, series })
    // The key 0 compares the first point alone; an array would also have to match in length.
    expect(drawn).toMatchObject({ useUTC: name !== undefined, series: [{ data: { 0: [first, 5] } }] })
    expect((drawn.xAxis as { name?: string }).name).toBe(name)
  },
)

// Where clocks skip from 2 to 3 on this day, 02:30 doesn't exist and would be moved. Written as
// UTC it stays, and the limit of the axis and the marked area have to follow, or they would be
// shifted against the points.
it('draws moments without an offset as they are written, whatever summer time does to the clock', () => {
  const data = [
    ['2026-03-08 02:30:00.5', 1],
    ['2026/03/08 03:30', 2],
  ]
  const series = [{ type: 'line', data, markArea: { data: [[{ xAxis: '2026-03-08' }, {}]] } }]
  expect(alongTime({ xAxis: { type: 'time', min: '2026-03-08 02:00' }, series })).toMatchObject({
    useUTC: true,
    xAxis: { min: '2026-03-08T02:00:00.000Z' },
    series: [
      {
        data: [
          ['2026-03-08T02:30:00.500Z', 1],
          ['2026-03-08T03:30:00.000Z', 2],
        ],
        markArea: { data: [[{ xAxis: '2026-03-08T00:00:00.000Z' }, {}]] },
      },
    ],
  })
})

it('keeps the days of a database, whatever its time zone', () => {
  const drawn = (...moments: string[]) => {
    const series = { type: 'bar', data: moments.map((moment) => [moment]) }
    return alongTime({ xAxis: { type: 'time' }, series }).series
  }
  const days = ['2024-03-31 00:00:00+01', '2024-04-01 00:00:00+02']
  expect(drawn(...days)).toMatchObject([{ data: [['2024-03-31'], ['2024-04-01']] }])
  // A single moment that isn't midnight makes all of them moments again, so the first day turns
  // into 23:00 UTC of the day before.
  expect(drawn(...days, '2024-04-01 07:00:00+02')).toMatchObject([
    { data: [['2024-03-30T23:00:00.000Z'], {}, {}] },
  ])
})

// A moment in the points outweighs names on the axis, as with Monday. The 12 is too small to be a
// moment and so becomes a name.
it.each([
  [{ type: 'time', data: ['2024-01-01'] }, [5], 'category'],
  [{ type: 'time', data: ['Monday'] }, [['2024-01-01', 5]], 'time'],
  [{ type: 'time' }, [['2024-Q1', 5]], 'category'],
  [{ type: 'time' }, [[12, 5]], 'category'],
  [{ type: 'time' }, [['2024-01-01 07:00:00+00', 5]], 'time'],
  [{ type: 'time' }, [{ value: [1704067200000, 5] }], 'time'],
  [{ type: 'time' }, [['1704067200000', 5]], 'time'],
])('takes %j with %j for an axis of names or of moments', (xAxis, data, type) => {
  expect(nameTimes({ xAxis, series: [{ data }] }).xAxis).toMatchObject({ type })
})

it.each([
  [1704070800, 1704070800000],
  ['1704070800000', 1704070800000],
  [1704070800000000, 1704070800000],
  ['1704070800000000000', 1704070800000],
  // Midnight of UTC, which is a day wherever the reader is.
  [1704067200, '2024-01-01'],
  [2024, '2024'],
  [20241231, '2024-12-31'],
  ['2024-12-31', '2024-12-31'],
])('puts %j into its own year, not into 1970', (place, read) => {
  // The second cell holds a number that would pass for a moment too, and must come out unchanged
  // because only the first cell is a place.
  const series = [{ type: 'bar', data: [{ value: [place, 1704067200] }] }]
  const drawn = [{ type: 'bar', data: [{ value: [read, 1704067200] }] }]
  expect(alongTime({ xAxis: { type: 'time' }, series }).series).toMatchObject(drawn)
})

// The count becomes a day in the mark just as in the bar, so both stand at the same place. A mark
// without xAxis gets no name.
it('draws a line at the day of a bar, counted like it', () => {
  const markLine = { data: [{ xAxis: 1704067200000 }, { xAxis: '2024-01-02' }, { yAxis: 5 }] }
  const series = [{ type: 'bar', data: [[1704067200000, 3]], markLine }]
  const [first, second] = ['2024-01-01', '2024-01-02']
  const data = [{ xAxis: first, name: first }, { xAxis: second, name: second }, { yAxis: 5 }]
  expect(alongTime({ xAxis: { type: 'time' }, series }).series).toMatchObject([{ markLine: { data } }])
})
