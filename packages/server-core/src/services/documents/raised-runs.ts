const RUN = /<w:r[\s>].*?<\/w:r>|<\/w:p>/gs
const LOOKS = /<w:rPr>.*?<\/w:rPr>/s
const STYLE = /<w:style\s[^>]*w:styleId="([^"]*)".*?<\/w:style>/gs
const SUPERSCRIPT = '<w:vertAlign w:val="superscript"/>'
const HIGHER = /<w:position w:val="[1-9]/
/** It may also be all of a line, such as a cell's text that somebody put into its middle. */
const ENDS_WITH_WORD = /\S<\/w:t><\/w:r>$/

/** Letters can be raised by a style, or by hand. Who reads the text on knows one way only, and would read the note ¹ at 2023 as 20231. */
export function markRaisedRuns(text: string, styles: string): string {
  const raising = new Set(
    [...styles.matchAll(STYLE)].flatMap(([style, id = '']) => (style.includes(SUPERSCRIPT) ? id : [])),
  )
  let [isAfterWord, wasRaised] = [false, false]
  return text.replace(RUN, (run) => {
    const [looks = ''] = LOOKS.exec(run) ?? []
    const isHigher = HIGHER.test(looks)
    const isRaised =
      (isHigher && (isAfterWord || wasRaised)) ||
      raising.has(/<w:rStyle w:val="([^"]*)"/.exec(looks)?.[1] ?? '')
    ;[isAfterWord, wasRaised] = [!isHigher && ENDS_WITH_WORD.test(run), isRaised]
    return isRaised && !looks.includes('<w:vertAlign') ? run.replace('<w:rPr>', `$&${SUPERSCRIPT}`) : run
  })
}
