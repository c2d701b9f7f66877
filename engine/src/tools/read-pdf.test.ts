import { expect, test } from 'vitest'
import { readPdf } from './read-pdf'

const write = (x: number, y: number, text: string) => `BT /F 9 Tf ${x} ${y} Td (${text}) Tj ET `

const stream = (entries: string, content: string) =>
  `<<${entries}/Length ${content.length}>>stream\n${content}\nendstream`

function writePdf(objects: string[]): Buffer {
  const body = objects.map((object, i) => `${i + 1} 0 obj\n${object}\nendobj\n`).join('')
  return Buffer.from(`%PDF-1.4\n${body}trailer<</Root 1 0 R>>`)
}

test.each([0, 90])(
  'a form turned by %i degrees has entries and ticks in the rows of what they answer',
  async (degrees) => {
    const stamp = 'BT /F 9 Tf 0 1 -1 0 95 9 Tm (7) Tj ET'
    const entries = [write(60, 80, 'Ada'), write(9, 28, '12'), write(24, 28, '345'), stamp]
    // Bold, as many programs print it.
    const name = write(9, 80, 'Name') + write(9.3, 80, 'Name')
    const page = name + write(9, 66, 'Street') + write(24, 50, 'Cash') + write(74, 50, 'Card')
    const fonts = '/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>'
    const annotate = (entries: string, x: number, y: number) => {
      const place = degrees ? [89 - y, x, 99 - y, x + 10] : [x, y, x + 10, y + 10]
      return `<</Type/Annot/Subtype/${entries}/Rect[${place.join(' ')}]>>`
    }
    const box = (value: number, x: number) =>
      annotate(`Widget/Parent 5 0 R/AP<</N<</${value} 4 0 R>>>>`, x, 48)
    const objects = [
      '<</Type/Catalog/Pages 2 0 R>>',
      '<</Type/Pages/Kids[3 0 R]/Count 1>>',
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Rotate ${degrees}/Contents 4 0 R${fonts}/XObject<</E0 8 0 R/E1 9 0 R/E2 10 0 R/E3 11 0 R>>>>/Annots[6 0 R 7 0 R 12 0 R]>>`,
      stream('', `${degrees ? '0 1 -1 0 99 0 cm ' : ''}${page}/E0 Do /E1 Do /E2 Do /E3 Do`),
      '<</FT/Btn/Ff 32768/T(Payment)/V/1/Kids[6 0 R 7 0 R]>>',
      box(0, 10),
      box(1, 60),
      ...entries.map((each) => stream(`/Type/XObject/Subtype/Form/BBox[0 0 99 99]${fonts}>>`, each)),
      annotate('FreeText/Contents(Rome)', 60, 64),
    ]
    const text = await readPdf(writePdf(objects))
    expect(text.replace(/ +/g, ' ')).toMatch(/\nName Ada\nStreet Rome\n\[ \] Cash \[x\] Card\n12 345\n 7$/)
  },
)

test('a minus of a font that names no signs is told as an unknown one', async () => {
  const font =
    '/Type/Font/Subtype/Type3/FontBBox[0 0 9 9]/FontMatrix[.1 0 0 .1 0 0]/FirstChar 0/LastChar 0/Widths[9]/CharProcs<<>>/Encoding<</Differences[0/a0 55/a55]>>'
  const text = await readPdf(
    writePdf([
      '<</Type/Catalog/Pages 2 0 R>>',
      '<</Type/Pages/Kids[3 0 R]/Count 1>>',
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 4 0 R/Resources<</Font<</F<<${font}>>>>>>>>`,
      stream('', write(9, 80, '\\0007')),
    ]),
  )
  expect(text).toMatch(/doesn't say what its signs are[^]*\n\ufffd7$/)
})
