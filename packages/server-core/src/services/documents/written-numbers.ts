/**
 * Writes a list's number in the format named: zero-padded, Roman, letters, Chinese or plain
 * digits. `writeNumber` chooses by the name's ending or beginning, and `inCase` takes the case
 * from its prefix. The sizes must stand in falling order, as `toRoman` takes the first that fits:
 * 1994 gives m, cm, xc, iv.
 */
const ROMAN = Object.entries({
  m: 1000,
  cm: 900,
  d: 500,
  cd: 400,
  c: 100,
  xc: 90,
  l: 50,
  xl: 40,
  x: 10,
  ix: 9,
  v: 5,
  iv: 4,
  i: 1,
})

function toRoman(number: number): string {
  const [sign, value] = ROMAN.find(([, size]) => size <= number) ?? []
  return sign && value ? sign + toRoman(number - value) : ''
}

/** After z comes aa, then bb. */
const toLetters = (number: number) =>
  String.fromCharCode(97 + ((number - 1) % 26)).repeat(Math.ceil(number / 26))

/** Up to 999: 十, 二十一, 一百零一. */
function toChinese(number: number): string {
  const digits = Array.from(String(number), Number)
  const written = digits.map((digit, i) => {
    const unit = digit > 0 ? ['', '十', '百'][digits.length - 1 - i]! : ''
    return '零一二三四五六七八九'[digit]! + unit
  })
  // 110 first gives 一百一十零 and loses its last zero; a lone 零 stays, having nothing before it. 12
  // gives 一十二, then 十二.
  return written
    .join('')
    .replace(/(?<=.)零+$/, '')
    .replace(/^一十/, '十')
}

/** As Word does in that format of its lists. */
export function writeNumber(number: number, format: string): string {
  if (format === 'none') return ''
  if (format === 'decimalZero') return String(number).padStart(2, '0')
  if (number > 0 && /Roman$/.test(format)) return inCase(toRoman(number), format)
  if (number > 0 && /Letter$/.test(format)) return inCase(toLetters(number), format)
  // The units end at 百, so 1000 and above get plain digits.
  return number < 1000 && /^(chineseCounting|japaneseCounting|taiwaneseCounting)/.test(format)
    ? toChinese(number)
    : String(number)
}

const inCase = (text: string, format: string) => (format.startsWith('upper') ? text.toUpperCase() : text)
