const LIST = /<w:ddList>(.*?)<\/w:ddList>.*?<\/w:fldChar>/gs
const PICKED = [/<w:result w:val="(\d+)"/, /<w:default w:val="(\d+)"/]
const ENTRY = /<w:listEntry w:val="([^"]*)"/g

/** Puts into the text what was picked from the lists of a form: it is kept as a number alone. */
export function writeFormChoices(xml: string): string {
  return xml.replace(LIST, (field, list: string) => {
    const picked = PICKED.map((pattern) => pattern.exec(list)?.[1]).find(Boolean)
    const entry = [...list.matchAll(ENTRY)][Number(picked ?? 0)]?.[1] ?? ''
    return `${field}<w:t xml:space="preserve">${entry}</w:t>`
  })
}
