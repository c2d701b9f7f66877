/*
 * Makes random pages to click in, and later states of them. makePage chooses a layout, the columns
 * and the things; drawPage turns these into HTML without any chance, and changePage returns a new
 * page with the same build but other contents. Controls carry the act and the thing's identity in
 * data-hit and its state in data-state, which is how a caller can tell what was hit.
 */
import type { Random } from '../random'

/** What a page shows a row or a card of. */
interface Thing {
  /**
   * Stays with a thing through changes, even when it is renamed.
   */
  key: number
  name: string
  number: number
  state: string
  price: number
  minutes: number
  likes: number
}

/**
 * Gives the text of one cell; `place` counts from 0.
 */
type Column = (thing: Thing, place: number) => string

/** What a page is and what it shows now: the same with other things is the page after a change. */
export interface RandomPage {
  layout: keyof typeof LAYOUTS
  columns: Column[]
  /** By which people tell its things apart. */
  identity: Column[]
  things: Thing[]
  /**
   * Whether rows carry data-key, by which the page finds a moved row again. Without it, old
   * elements are filled with the contents of whatever now stands at their position.
   */
  isKeyed: boolean
  /**
   * Drives the clock, sums and page numbers around the list, which change without touching the
   * things.
   */
  seconds: number
  /**
   * Either 0 or 1; a notice stands above all else and pushes the page down.
   */
  notices: number
  hasHeading: boolean
  around: typeof AROUND
}

const FIRST = ['Ann', 'Bea', 'Cid', 'Dan', 'Eva']
const LAST = ['Lee', 'Kim', 'Fox', 'Ray']
const STATES = ['Open', 'Paid', 'Late', 'Sent back']

/**
 * Shared by all pages of a run, so that no two new things get the same key.
 */
let lastKey = 0
/**
 * makePage passes running numbers; things that are added later draw one at random, so numbers can
 * repeat.
 */
function makeThing(random: Random, number = Math.floor(random.between(1, 900))): Thing {
  return {
    key: ++lastKey,
    name: random.chance(0.7) ? `${random.pick(FIRST)} ${random.pick(LAST)}` : random.pick(FIRST),
    number,
    state: random.pick(STATES),
    price: Math.round(random.between(1, 90)),
    minutes: Math.round(random.between(2, 50)),
    likes: Math.round(random.between(0, 20)),
  }
}

/**
 * The number 7 reads "#7", "INV-7", "1007" or "Order 7", the same way for the whole page.
 */
const NUMBERS: Column[] = [
  ({ number }) => `#${number}`,
  ({ number }) => `INV-${number}`,
  ({ number }) => String(1000 + number),
  ({ number }) => `Order ${number}`,
]
const name: Column = ({ name }) => name
/**
 * Belongs to the position and not to the thing, so it is no part of an identity.
 */
const place: Column = (_, at) => `${at + 1}.`
/**
 * What may change while the thing remains the same one.
 */
const LIVE: Column[] = [
  ({ price }) => `${price}.50 €`,
  ({ minutes }) => `${minutes} min ago`,
  ({ state }) => state,
  ({ likes }) => `${likes} comments`,
]

type Draw = (page: RandomPage) => string

/**
 * Place 0 does no harm here, since the identity columns look only at the thing. Two things of one
 * name share an identity if that is all it holds, and a hit on either then counts as the same.
 */
const identify = ({ identity }: RandomPage, thing: Thing) =>
  identity.map((column) => column(thing, 0)).join(' ')
/**
 * Gives, for example, data-hit="Open: Ann Lee #12" with data-state="Paid".
 */
const hit = (page: RandomPage, act: string, thing: Thing) =>
  `data-hit="${act}: ${identify(page, thing)}" data-state="${thing.state}"`
const button = (page: RandomPage, act: string, thing: Thing, text = act) =>
  `<button ${hit(page, act, thing)}>${text}</button>`
/**
 * Works out the cells for each thing and leaves the markup to the layout. The key is an empty
 * string on pages without keys.
 */
const each = (page: RandomPage, draw: (thing: Thing, cells: string[], key: string) => string) =>
  page.things
    .map((thing, at) =>
      draw(
        thing,
        page.columns.map((column) => column(thing, at)),
        page.isKeyed ? `data-key="${thing.key}"` : '',
      ),
    )
    .join('')

/** As real pages are built. */
const LAYOUTS = {
  table: (page) =>
    `<table><tr><th>Name<th>More</tr>${each(
      page,
      (thing, cells, key) =>
        `<tr ${key}>${cells.map((cell) => `<td>${cell}</td>`).join('')}<td>${button(page, 'Open', thing)} ${button(page, 'Delete', thing)}</td></tr>`,
    )}</table>`,
  // The first column becomes the title, whichever it is. The label of "Like" contains a count that
  // moves on, while its data-hit stays.
  cards: (page) =>
    each(
      page,
      (thing, [title, ...cells], key) =>
        `<section ${key}><div><h3>${title}</h3><p>${cells.join(' · ')}</p></div><footer>${button(page, 'Like', thing, `Like (${thing.likes})`)}${button(page, 'Share', thing)}</footer></section>`,
    ),
  // The boxes all have the label "Select"; only the text beside them tells them apart.
  boxes: (page) =>
    `<ul>${each(
      page,
      (thing, cells, key) =>
        `<li ${key}><input type="checkbox" aria-label="Select" ${hit(page, 'Select', thing)}><span>${cells.join(', ')}</span></li>`,
    )}</ul>`,
  icons: (page) =>
    `<div>${each(
      page,
      (thing, cells, key) =>
        `<div ${key}>${cells.map((cell) => `<span>${cell}</span> `).join('')}<button aria-label="Remove" ${hit(page, 'Remove', thing)}><svg width="9" height="9"></svg></button></div>`,
    )}</div>`,
  // Term and button are siblings with no element around the pair, and no key is drawn.
  cells: (page) =>
    `<dl>${each(page, (thing, cells) => `<dt>${cells.join(', ')}</dt><dd>${thing.state} ${button(page, 'Expel', thing)}</dd>`)}</dl>`,
  // Nothing encloses a row here either: the button comes before its text, and only the order shows
  // what belongs together.
  grid: (page) =>
    `<div style="display: grid; grid-template-columns: 4em auto 5em">${each(page, (thing, cells) => `${button(page, 'Edit', thing)}<span>${cells.join(', ')}</span><!-- next --><i>Member</i>`)}</div>`,
  // Two buttons in a row have the same text but different acts, so hitting the neighbour counts as
  // wrong even within one thing.
  twice: (page) =>
    `<table>${each(
      page,
      (thing, cells, key) =>
        `<tr ${key}><td>Home ${button(page, 'Edit home', thing, 'Edit')}</td><td>Work ${button(page, 'Edit work', thing, 'Edit')}</td><td>${cells.join(', ')}</td></tr>`,
    )}</table>`,
  // The text that identifies the row is the value of a field, not text in the page. That field has
  // no data-hit, so it is never a target.
  form: (page) =>
    each(
      page,
      (thing, cells, key) =>
        `<p ${key}><input aria-label="Item" value="${cells.join(', ')}"><input aria-label="Amount" ${hit(page, 'Amount', thing)}>${button(page, 'Save', thing)}</p>`,
    ),
  sentence: (page) =>
    one(page, (text, thing) => `<div>Payment to ${text} ${button(page, 'Approve', thing)}</div>`),
  panel: (page) =>
    one(
      page,
      (text, thing) =>
        `<section><h2>${text}</h2><p>Waits for you</p><div>${button(page, 'Approve', thing)}${button(page, 'Refuse', thing)}</div></section>`,
    ),
  card: (page) =>
    one(
      page,
      (text, thing) =>
        `<section><h2>${text}</h2><p>Waits for you ${button(page, 'Approve', thing)}</p></section>`,
    ),
  // Shows the identity itself instead of the columns. "Keep" is not marked, so a hit on it leaves
  // no note.
  dialog: (page) =>
    one(
      page,
      (_, thing) =>
        `<dialog open style="position: static"><p>Delete ${identify(page, thing)}?</p><button>Keep</button>${button(page, 'Delete', thing, 'Delete it')}</dialog>`,
    ),
  warning: (page) =>
    one(
      page,
      (_, thing) =>
        `<div role="dialog"><header><h2>Delete ${identify(page, thing)}</h2><button aria-label="Close"></button></header><div><p>Are you sure?</p><div><button>Keep</button>${button(page, 'Delete', thing)}</div></div></div>`,
    ),
} satisfies Record<string, Draw>

/**
 * Draws the first thing alone, so the list must not be empty. When a change puts another thing
 * first, the same button suddenly stands for that one.
 */
const one = ({ things, columns }: RandomPage, draw: (text: string, thing: Thing) => string) =>
  draw(columns.map((column) => column(things[0]!, 0)).join(', '), things[0]!)

/**
 * Parts outside the list. The clock keeps to two digits: 0 seconds gives 12:05:10, and 60 gives
 * 12:05:20.
 */
const AROUND: ((page: RandomPage) => string)[] = [
  ({ seconds }) =>
    `<header><h1>Shop</h1><span>12:05:${10 + (seconds % 50)}</span><button data-hit="Refresh">Refresh</button></header>`,
  ({ seconds }) =>
    `<aside><p>${seconds % 9} items, ${seconds} €</p><button data-hit="Check out">Check out</button></aside>`,
  ({ seconds }) =>
    `<nav><button data-hit="Back">Back</button> Page ${1 + (seconds % 7)} of 9 <button data-hit="On">On</button></nav>`,
  ({ seconds }) =>
    `<div><button data-hit="Pause">Pause</button><pre>${Array.from({ length: 20 }, (_, i) => `Step ${STATES[(i + seconds) % 4]} by ${FIRST[(i + seconds) % 5]}`).join('\n')}</pre></div>`,
]

/**
 * The same page gives the same HTML each time, so a state can be drawn again for the log.
 */
export function drawPage(page: RandomPage): string {
  const news = '<p>Saved</p>'.repeat(page.notices)
  const heading = page.hasHeading ? '<div><h2>All</h2><button data-hit="New">New</button></div>' : ''
  const around = page.around.map((draw) => draw(page)).join('')
  return `${news}<main>${heading}${LAYOUTS[page.layout](page)}</main>${around}`
}

export function makePage(random: Random): RandomPage {
  const number = random.pick(NUMBERS)
  // The name alone stands twice in the list and so is picked in about two of five pages.
  const identity = random.pick([[name], [name], [number], [number, name], [name, number]])
  // The identity is always among the columns, so what is meant can be seen on the page.
  const columns = [...identity, ...LIVE.filter(() => random.chance(0.5))]
  // A bare number, which may look like part of an identity but goes up as the page changes.
  if (random.chance(0.1)) columns.push(({ likes }) => String(likes))
  if (random.chance(0.2)) columns.reverse()
  // Comes after the reversal, so the place stays in front while the identity may stand last.
  if (random.chance(0.1)) columns.unshift(place)
  // Running numbers make neighbours look alike: from 41, three things get 41, 42 and 43.
  const first = Math.floor(random.between(1, 900))
  const layout = random.pick(Object.keys(LAYOUTS) as (keyof typeof LAYOUTS)[])
  // Holds for the first page only; a change may leave fewer.
  const fewest = layout === 'form' || layout === 'twice' ? 2 : 1
  return {
    layout,
    columns,
    identity,
    things: Array.from({ length: Math.floor(random.between(fewest, 8)) }, (_, i) =>
      makeThing(random, first + i),
    ),
    isKeyed: random.chance(0.4),
    seconds: 0,
    notices: 0,
    hasHeading: random.chance(0.5),
    around: AROUND.filter(() => random.chance(0.5)),
  }
}

/**
 * These return new lists and copies of changed things, so the page before the change stays as it
 * was. A rename keeps the key: the row remains, but it now shows another thing.
 */
const CHANGES: ((things: Thing[], random: Random) => Thing[])[] = [
  (things, random) => [makeThing(random), ...things],
  (things, random) => [...things, makeThing(random)],
  (things) => things.slice(1),
  (things, random) => things.filter(() => random.chance(0.7)),
  (things) => things.toReversed(),
  (things) => things.toSorted((a, b) => a.name.localeCompare(b.name)),
  (things) => things.toSorted((a, b) => a.price - b.price),
  // A list that draws no more than is seen, once it is scrolled.
  (things, random) => [...things.slice(2), makeThing(random), makeThing(random)],
  (things, random) =>
    things.map((thing) => (random.chance(0.3) ? { ...thing, name: random.pick(FIRST) } : thing)),
  (things, random) =>
    things.map((thing) => (random.chance(0.3) ? { ...thing, state: random.pick(STATES) } : thing)),
]

/**
 * Layout, columns, identity and keys carry over, so both states look like one page at two moments.
 * A list that has become empty gets a new thing, which layouts with a single thing rely on.
 */
export function changePage(page: RandomPage, random: Random): RandomPage {
  // In about four of ten changes the list keeps its things and order, so that refusing a click
  // there can be needless.
  const changed = random.chance(0.6) ? random.pick(CHANGES)(page.things, random) : page.things
  // Moves on only values outside identity and state: "5 min ago" becomes "6 min ago", and data-hit
  // and data-state stay the same.
  const things = changed.map((thing) =>
    random.chance(0.4)
      ? { ...thing, minutes: thing.minutes + 1, price: thing.price + 1, likes: thing.likes + 1 }
      : thing,
  )
  return {
    ...page,
    things: things.length > 0 ? things : [makeThing(random)],
    seconds: page.seconds + Math.floor(random.between(0, 9)),
    notices: random.chance(0.2) ? 1 - page.notices : page.notices,
  }
}
