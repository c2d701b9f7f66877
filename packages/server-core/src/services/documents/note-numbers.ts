import { writeNumber } from './written-numbers'

type Kind = 'foot' | 'end'

const REFERENCES_AND_SECTION_ENDS =
  /<w:(foot|end)noteReference\s([^>]*)>|<w:sectPr(?:\s[^>]*)?(?<!\/)>(.*?)<\/w:sectPr>/gs

function readOption(xml: string, kind: Kind, name: string): string | undefined {
  const [options = ''] = new RegExp(`<w:${kind}notePr>.*?</w:${kind}notePr>`, 's').exec(xml) ?? []
  return new RegExp(`<w:${name} w:val="([^"]*)"`).exec(options)?.[1]
}

/**
 * The numbers of a text's notes as Word shows them, by ids such as `footnote-2`. It counts them only then: anew in each
 * section if the author wants so, and none that has a mark of its own.
 */
export function numberNotes(document: string, settings: string): Map<string, string> {
  const names = new Map<string, string>()
  const counts = { foot: 0, end: 0 }
  let section = 1
  let marks = ''
  let waiting: { kind: Kind; attributes: string }[] = []

  const endSection = (properties: string) => {
    const read = (kind: Kind, name: string) =>
      readOption(properties, kind, name) ?? readOption(settings, kind, name)
    for (const kind of ['foot', 'end'] as const)
      if (section === 1 || read(kind, 'numRestart') === 'eachSect')
        counts[kind] = Number(read(kind, 'numStart') ?? 1) - 1
    for (const { kind, attributes } of waiting) {
      const id = `${kind}note-${/w:id="([^"]*)"/.exec(attributes)?.[1]}`
      if (/w:customMarkFollows="(1|true|on)"/.test(attributes)) {
        names.set(id, (marks += '*'))
        continue
      }
      const format = read(kind, 'numFmt') ?? (kind === 'foot' ? 'decimal' : 'lowerRoman')
      const restart = read(kind, 'numRestart')
      // Where pages end, only Word knows.
      const place = { eachSect: ` in section ${section}`, eachPage: ' of all' }[restart ?? ''] ?? ''
      const title = kind === 'end' ? 'endnote ' : ''
      names.set(id, `${title}${writeNumber(++counts[kind], format)}${place}`)
    }
    waiting = []
    section++
  }

  for (const [, kind, attributes = '', properties] of document.matchAll(REFERENCES_AND_SECTION_ENDS)) {
    if (kind) waiting.push({ kind: kind as Kind, attributes })
    else endSection(properties ?? '')
  }
  endSection('')
  return names
}
