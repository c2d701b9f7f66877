import { withPlainSigns } from '@lumet/core/plain-signs'
import { createLossReader, CURRENCY_SIGN, readFirstFigure, type DecimalSign } from './written-figures'

// Whether the figures of a column have decimal points or commas, as no figure such as 1.234 tells alone.

/** Days and months without a year or a day, such as 24.12. and 12.2025. */
const PART_OF_DAY = /^\d\d?\.\d\d?\.$|^(0[1-9]|1[0-2])\.(19|20)\d\d$/

const WITH_SIGN = /^\D*\d[\d\s']*([.,])\d/
const WITH_GAP = /^\D*[1-9]\d{0,2}[\s']\d{3}(?!\d)/
/** No version, time or list is written so. */
const isClear = ({ text }: Figure) => /\d[.,\s'\u2019]\d{3}[.,]\d|%/.test(text) || CURRENCY_SIGN.test(text)

interface Figure {
  text: string
  sign: string
  /** By which it can be read: both for 1.234, one for 7.5 and 1,234.5, none for 1.10.2. */
  decimals: DecimalSign[]
}

function listFigures(texts: readonly string[]): Figure[] {
  return texts.map(createLossReader(texts)).flatMap((text) => {
    const sign = WITH_SIGN.exec(withPlainSigns(text))?.[1]
    if (!sign) return []
    const decimals = (['.', ','] as const).filter((each) => readFirstFigure(text, each))
    return { text, sign, decimals: PART_OF_DAY.test(text) ? [] : decimals }
  })
}

const listShown = (figures: Figure[]) =>
  figures.flatMap(({ decimals }) => (decimals.length === 1 ? decimals : []))
const listClear = (figures: Figure[]) => listShown(figures.filter(isClear))
const findOnly = (signs: DecimalSign[]) => (new Set(signs).size === 1 ? signs[0] : undefined)

/**
 * How the columns of a table write decimals; nothing for one that stays text, as one of its figures has two readings.
 * What has one only, such as 1,234.5 or 7.5%, shows it for its column or else for the table. Without such figures it is as
 * usual, unless a 7,5 speaks against that. And 1.234 is little more than one only in a column with other decimals, and a
 * thousand only in a table without thousands such as 5 678.
 */
export function findColumnDecimals(columns: readonly string[][], usual?: DecimalSign) {
  const read = columns.map(listFigures)
  const all = read.flat()
  const clear = listClear(all)
  const ofTable = findOnly(clear.length > 0 ? clear : [usual ?? [], listShown(all)].flat())
  const hasGaps = columns.flat().some((text) => WITH_GAP.test(withPlainSigns(text)))
  return read.map((figures): DecimalSign | undefined => {
    if (figures.length === 0) return '.'
    const shown = listShown(figures)
    const decimal = findOnly(listClear(figures)) ?? ofTable
    const isUnclear = ({ text, sign, decimals }: Figure) => {
      if (decimals.length === 0) return /^\d/.test(text)
      if (decimals.length === 1) return decimals[0] !== decimal
      return sign === decimal ? shown.length === 0 : hasGaps
    }
    return figures.some(isUnclear) ? undefined : decimal
  })
}

/** In JSON, 1.234 may also be a number of a database: there, usual decimal commas don't tell. */
export function findJsonDecimals(columns: readonly string[][], usual?: DecimalSign) {
  const isOpen = usual !== '.' && columns.flat().some((text) => /^-?\d+\.\d{3}$/.test(text))
  return findColumnDecimals(columns, isOpen ? undefined : usual)
}
