// The signs that a Linux without a desktop often can't draw: the browser then shows rows of boxes.
import { spawnSync } from 'node:child_process'
import { findCommand, installWithApt } from './system-tools.mjs'

/** Each by a sign that such a font has, with a light one. */
const FONTS = [
  { sign: '中', apt: 'fonts-wqy-microhei' },
  { sign: '📊', apt: 'fonts-noto-color-emoji' },
]

const hasFont = ({ sign }) =>
  spawnSync('fc-list', [`:charset=${sign.codePointAt(0).toString(16)}`], { encoding: 'utf8' }).stdout?.trim()

/** The app runs without them, so that a failure stops nothing. */
export function installFonts() {
  if (process.platform !== 'linux' || !findCommand(['fc-list'])) return
  const packages = FONTS.filter((font) => !hasFont(font)).map(({ apt }) => apt)
  if (packages.length === 0) return
  try {
    if (installWithApt(packages)) return
  } catch {
    // The messages of apt-get stand above.
  }
  console.error(`Chinese texts and emoji need fonts: sudo apt-get install -y ${packages.join(' ')}`)
}
