/** Fields, directions of writing, and words with their sound above them. */
const WRAPPER = /<\/?w:(?:fldSimple|dir|bdo|ruby|rubyBase)(?:\s[^>]*)?>/g
const SOUND = /<w:rubyPr>.*?<\/w:rubyPr>|<w:rt>.*?<\/w:rt>/gs
/** What stands before the next tag of this name. Taken letter by letter, a map drawn in Word would be too much at once. */
const upTo = (tag: string) => `[^<]*(?:<(?!/?${tag})[^<]*)*`
/** A drawing, and how programs before 2010 show it. */
const DRAWING = new RegExp(
  `(<mc:Choice\\s[^>]*>${upTo('mc:Choice')}</mc:Choice>\\s*)<mc:Fallback>${upTo('mc:Fallback')}</mc:Fallback>`,
  'g',
)
const BOX_TEXT = /<w:txbxContent>.*?<\/w:txbxContent>/gs
const LATE_ROW = /(<w:gridBefore w:val="(\d+)"\s*\/>.*?<\/w:trPr>)/gs

/** Who reads the text on goes by the old form, which some programs leave empty, and knows only some of its shapes. */
function writeDrawnTexts(drawing: string, choice: string): string {
  const texts = choice.match(BOX_TEXT)
  return texts ? `${choice}<mc:Fallback><w:pict>${texts.join('')}</w:pict></mc:Fallback>` : drawing
}

/** Who reads a text document on leaves out what stands in these, and moves a row that begins later to the left. */
export function unwrapText(xml: string): string {
  return xml
    .replace(DRAWING, writeDrawnTexts)
    .replace(SOUND, '')
    .replace(WRAPPER, '')
    .replaceAll('<w:cr/>', '<w:br/>')
    .replace(/<w:ptab\s[^>]*\/>/g, '<w:tab/>')
    .replace(LATE_ROW, '$1<w:tc><w:tcPr><w:gridSpan w:val="$2"/></w:tcPr><w:p/></w:tc>')
}
