export interface FaviconCandidate {
  href: string
  sizes?: string
}

/** The icons that a page names in its head, in their order. */
export async function parseFaviconsFromHtml(pageUrl: string): Promise<FaviconCandidate[]> {
  try {
    const { origin } = new URL(pageUrl)
    const response = await fetch(pageUrl, {
      headers: { 'User-Agent': 'Mozilla/5.0' },
      signal: AbortSignal.timeout(5000),
    })
    if (!response.ok) return []
    const head = /<head(?:\s[^>]*)?>([^]*?)<\/head>/i.exec(await response.text())?.[1] ?? ''
    return [...head.matchAll(/<link\s[^>]*>/gi)].flatMap(([tag]) => {
      const relations = readAttribute(tag, 'rel')?.toLowerCase().split(/\s+/) ?? []
      const href = readAttribute(tag, 'href')
      if (!href || !relations.some((word) => word === 'icon' || word === 'apple-touch-icon')) return []
      return { href: makeAbsolute(href, origin), sizes: readAttribute(tag, 'sizes') }
    })
  } catch {
    return []
  }
}

function readAttribute(tag: string, name: string): string | undefined {
  return new RegExp(`\\s${name}=(["'])(.*?)\\1`, 'is').exec(tag)?.[2]
}

/** Relative to the site's root: pages of deeper folders name their icons that way too. */
function makeAbsolute(href: string, origin: string): string {
  if (/^https?:\/\//i.test(href)) return href
  if (href.startsWith('//')) return `https:${href}`
  return href.startsWith('/') ? origin + href : `${origin}/${href}`
}

/** A drawing, else the largest image that is large enough, else the first. */
export function pickBestFavicon(candidates: FaviconCandidate[]): string | undefined {
  const drawing = candidates.find(({ href }) => href.endsWith('.svg'))
  if (drawing) return drawing.href
  const width = ({ sizes }: FaviconCandidate) => Number(/(\d+)x\d+/.exec(sizes ?? '')?.[1] ?? 0)
  const [largest] = candidates.toSorted((a, b) => width(b) - width(a))
  return largest && width(largest) >= 128 ? largest.href : candidates[0]?.href
}
