const STYLE_STATEMENTS = /(?:^|[\n;])\s*(?:style|classDef|linkStyle)\b[^\n]*/g
const NODE_DETAILS = /@\{(?:"[^"]*"|[^"}])*/g

/**
 * Whether a diagram would load a picture. That would tell another machine that this answer was read, and by its address
 * what; and it happens while the diagram is drawn, so that nothing can be taken off it afterwards.
 */
export function loadsPictures(code: string): boolean {
  const text = code.replace(/\r\n?/g, '\n')
  const styles = (text.match(STYLE_STATEMENTS) ?? []).map(readCssEscapes)
  const details = (text.match(NODE_DETAILS) ?? []).map(readYamlEscapes)
  return (
    styles.some((style) => /(?:url|src|image|image-set)\s*\(/i.test(style)) ||
    details.some((detail) => /\bimg\b/i.test(detail))
  )
}

const toCharacter = (hex: string) => {
  const code = parseInt(hex, 16)
  return code <= 0x10ffff ? String.fromCodePoint(code) : ''
}

const readCssEscapes = (text: string) =>
  text.replace(/\\([\da-f]{1,6})\s?/gi, (_, hex: string) => toCharacter(hex)).replace(/\\(.)/g, '$1')

const readYamlEscapes = (text: string) =>
  text
    .replace(/\\(?:x([\da-f]{2})|u([\da-f]{4})|U([\da-f]{8}))/gi, (_, ...hexes: (string | undefined)[]) =>
      toCharacter(hexes.slice(0, 3).find(Boolean)!),
    )
    .replace(/\\\n\s*/g, '')
