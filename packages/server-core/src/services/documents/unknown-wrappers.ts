/** Fields, directions of writing, and words with their sound above them. */
const WRAPPER = /<\/?w:(?:fldSimple|dir|bdo|ruby|rubyBase)(?:\s[^>]*)?>/g
const SOUND = /<w:rubyPr>.*?<\/w:rubyPr>|<w:rt>.*?<\/w:rt>/gs
const LATE_ROW = /(<w:gridBefore w:val="(\d+)"\s*\/>.*?<\/w:trPr>)/gs

/** Who reads a text document on leaves out what stands in these, and moves a row that begins later to the left. */
export function unwrapText(xml: string): string {
  return xml
    .replace(SOUND, '')
    .replace(WRAPPER, '')
    .replaceAll('<w:cr/>', '<w:br/>')
    .replace(LATE_ROW, '$1<w:tc><w:tcPr><w:gridSpan w:val="$2"/></w:tcPr><w:p/></w:tc>')
}
