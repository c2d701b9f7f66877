// Draws the built-in pet, frame by frame, into the picture that the app shows it from. Run it after a change here:
//   node scripts/draw-pet.mjs [--contact]      with a sheet on which to look the frames over
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import sharp from 'sharp'

const CELL = { width: 192, height: 208 }
/**
 * Eight columns for the longest rows and nine rows, one for each entry of ROWS: 1536 by 1872
 * pixels.
 */
const ATLAS = { width: 8 * CELL.width, height: 9 * CELL.height }

const OUTLINE = '#250506'
const FUR = '#D8B778'
const INNER_EAR = '#E2C58F'
const MUZZLE = '#C99768'

/**
 * Joins the paths into one element. It sets only the width; colour and round ends are inherited
 * from the group in drawFrame, so a stroke used outside that group would not show.
 */
const line = (width, ...paths) => `<path d="${paths.join('')}" fill="none" stroke-width="${width}"/>`

const EYES = {
  open: line(18, 'M392 335L438 353', 'M632 353L678 335'),
  up: line(18, 'M392 321L438 339', 'M632 339L678 321'),
  blink: line(18, 'M394 348H436', 'M634 348H676'),
  happy: line(18, 'M392 352Q415 322 438 352', 'M632 352Q655 322 678 352'),
  x: line(16, ...[415, 655].map((x) => `M${x - 17} 330L${x + 17} 362M${x + 17} 330L${x - 17} 362`)),
}

const MOUTHS = {
  smile: line(16, 'M512 535L482 570', 'M512 535L542 570'),
  flat: line(16, 'M484 556H540'),
  o: '<ellipse cx="512" cy="558" rx="15" ry="18" fill="none"/>',
  frown: line(16, 'M480 568Q512 546 544 568'),
}

const disc = (x, radius, fill) => `<circle cx="${x}" cy="260" r="${radius}" fill="${fill}"/>`

/** In a space of 1024 units, of which the cell shows the middle. */
const drawHead = (eyes, mouth) => `
  ${[342, 682].map((x) => disc(x, 70, FUR) + disc(x, 39, INNER_EAR)).join('')}
  <path d="M476 182C462 142 484 104 526 94C512 112 520 122 538 114C566 104 586 126 578 148C570 166 560 176 556 182Z" fill="${FUR}"/>
  <path d="M512 162C640 162 712 212 746 318C772 398 790 470 768 540C738 636 640 686 512 686C384 686 286 636 256 540C234 470 252 398 278 318C312 212 384 162 512 162Z" fill="${FUR}"/>
  ${EYES[eyes]}
  <path d="M512 358C566 358 594 400 596 470C598 560 570 616 512 616C454 616 426 560 428 470C430 400 458 358 512 358Z" fill="${MUZZLE}"/>
  <path d="M494 398H530C540 398 540 408 534 414C526 424 498 424 490 414C484 408 484 398 494 398Z" fill="${OUTLINE}"/>
  ${line(16, 'M512 425V535')}
  ${MOUTHS[mouth]}
  ${line(12, 'M249 452L226 446', 'M247 480L224 480', 'M250 508L228 514', 'M775 452L798 446', 'M777 480L800 480', 'M774 508L796 514')}`

/**
 * The transforms apply from right to left: the head is scaled, moved to the middle of the cell,
 * turned about that middle (96, 104), and only then shifted by dx and dy. Thus x = 512 becomes 512
 * * 0.31 - 62.7, about 96. As the shift comes last, a lean doesn't change its direction.
 */
function drawFrame({ eyes = 'open', mouth = 'smile', dx = 0, dy = 0, lean = 0 }) {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${CELL.width}" height="${CELL.height}" viewBox="0 0 ${CELL.width} ${CELL.height}">
    <g transform="translate(${dx} ${dy}) rotate(${lean} 96 104) translate(-62.7 -17.2) scale(0.31)"
      stroke="${OUTLINE}" stroke-width="16" stroke-linecap="round" stroke-linejoin="round">${drawHead(eyes, mouth)}</g></svg>`
}

/**
 * One full swing over the row, so that the last frame leads back into the first. With 8 frames,
 * frame 0 gives 0, frame 2 gives 1 and frame 6 gives -1; "running-right" then leans by 0, 5 and -5
 * degrees.
 */
const wave = (i, count) => Math.sin((2 * Math.PI * i) / count)
const frames = (count, draw) => Array.from({ length: count }, (_, i) => draw(i))
/**
 * Closes the eyes in the listed frames and leaves them as given in the others.
 */
const blinkAt = (blinks, i, eyes = 'open') => (blinks.includes(i) ? 'blink' : eyes)

/** In the order of the picture's rows; "running-left" mirrors the row before it. */
const ROWS = [
  ['idle', frames(6, (i) => ({ eyes: blinkAt([2], i), dy: [0, 0, 1, 2, 1, 0][i] }))],
  [
    'running-right',
    frames(8, (i) => ({ mouth: 'flat', dy: -Math.abs(Math.round(2 * wave(i, 8))), lean: 5 * wave(i, 8) })),
  ],
  ['running-left', 'mirrored'],
  ['waving', frames(4, (i) => ({ eyes: 'happy', lean: [6, 9, 6, 3][i] }))],
  [
    'jumping',
    frames(5, (i) => ({ eyes: i === 0 || i === 4 ? 'open' : 'happy', dy: [6, -4, -16, -4, 5][i] })),
  ],
  ['failed', frames(8, (i) => ({ eyes: 'x', mouth: 'frown', dx: [0, -2, 2, -2, 2, -1, 1, 0][i], dy: 2 }))],
  [
    'waiting',
    frames(6, (i) => ({
      eyes: blinkAt([2], i, 'up'),
      mouth: 'o',
      dy: [0, 1, 1, 0, 0, 1][i],
      lean: [4, 4, 0, -4, -4, 0][i],
    })),
  ],
  ['running', frames(6, (i) => ({ eyes: blinkAt([2], i), mouth: 'flat', dy: i % 2, lean: 2 * wave(i, 6) }))],
  ['review', frames(6, (i) => ({ eyes: blinkAt([0, 3], i), mouth: 'flat', dx: 2, lean: 4 }))],
]

async function drawAtlas() {
  const cells = []
  let previous = []
  // The rows must be drawn one after the other, since a mirrored row is made from the pictures of
  // the row just before it.
  for (const [row, [, drawn]] of ROWS.entries()) {
    const pictures =
      drawn === 'mirrored'
        ? previous.map((picture) => sharp(picture).flop())
        : drawn.map((frame) => sharp(Buffer.from(drawFrame(frame))))
    // Kept as finished PNGs for two uses: they are placed in the atlas below, and the next row may
    // mirror them.
    previous = await Promise.all(pictures.map((picture) => picture.png().toBuffer()))
    // Frame 3 of "waving", which is row 3, goes to left 576 and top 624.
    for (const [column, input] of previous.entries()) {
      cells.push({ input, left: column * CELL.width, top: row * CELL.height })
    }
  }
  // Fully transparent, so the cells behind the last frame of a shorter row stay empty.
  const background = { r: 0, g: 0, b: 0, alpha: 0 }
  return sharp({ create: { ...ATLAS, channels: 4, background } })
    .composite(cells)
    .png()
    .toBuffer()
}

const folder = fileURLToPath(new URL('../apps/desktop/renderer/assets/pets', import.meta.url))
// Must come before the pictures are written, as toFile needs a folder that exists.
mkdirSync(folder, { recursive: true })
const atlas = await drawAtlas()
/**
 * Lossless, so that the thin outlines get no compression marks.
 */
const { size } = await sharp(atlas).webp({ lossless: true }).toFile(join(folder, 'orvan-spritesheet.webp'))
if (process.argv.includes('--contact')) {
  // The grey ground replaces the transparency, and the sheet lands in the same folder as the
  // picture for the app.
  const sheet = sharp(atlas).flatten({ background: { r: 235, g: 235, b: 238 } })
  await sheet.png().toFile(join(folder, 'orvan-contact.png'))
}
console.log(`wrote orvan-spritesheet.webp (${size} bytes)`)
