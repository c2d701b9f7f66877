// Adds texts to all catalogues, or replaces them, and keeps each in order. Reads lines from standard input, one a key:
//   chat.title | Title | Título | 标题 | タイトル | Cím | Titel | Tytuł
// A key that ends in "#" depends on a number: give its forms as "one ^ other" or "one ^ few ^ many", or one for all.
import { readFileSync, writeFileSync } from 'node:fs'

const LANGUAGES = ['en', 'es', 'zh-Hans', 'ja', 'hu', 'de', 'pl']
const pathOf = (language) => new URL(`../packages/shared/src/i18n/locales/${language}.json`, import.meta.url)

const lines = readFileSync(0, 'utf8').split('\n').filter(Boolean)
const rows = lines.map((line) => line.split('|').map((cell) => cell.trim()))
for (const [i, row] of rows.entries()) {
  if (row.length !== LANGUAGES.length + 1 || row.includes(''))
    throw new Error(`Not a key and 7 texts: ${lines[i]}`)
}

for (const [i, language] of LANGUAGES.entries()) {
  const texts = JSON.parse(readFileSync(pathOf(language), 'utf8'))
  for (const row of rows) {
    const [key, text] = [row[0], row[i + 1]]
    if (!key.endsWith('#')) {
      texts[key] = text
      continue
    }
    const [one, few = one, many = few] = text.split('^').map((form) => form.trim())
    Object.entries({ one, few, many, other: many }).forEach(([form, value]) => {
      texts[`${key.slice(0, -1)}_${form}`] = value
    })
  }
  const sorted = Object.fromEntries(
    Object.keys(texts)
      .sort()
      .map((key) => [key, texts[key]]),
  )
  writeFileSync(pathOf(language), `${JSON.stringify(sorted, null, 2)}\n`)
}
