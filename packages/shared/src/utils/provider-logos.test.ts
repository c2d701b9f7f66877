/*
 * Checks which logo address is chosen for a service, and which requests that takes. `fetch` is
 * replaced by a table of pages, so no test reaches the real network.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { getHomeConfigDir } from '../config/user-folder'
import { parseFaviconsFromHtml, pickBestFavicon } from './favicons'
import { extractRootDomain, getHighQualityLogoUrl, getLogoUrl, getProviderDomain } from './provider-logos'

/** The web as far as a test needs it: what is not named answers with a start page. */
function serve(pages: Record<string, string>): string[] {
  // The caller gets this very list, which goes on filling, so it can be compared after the calls
  // under test.
  const asked: string[] = []
  vi.stubGlobal('fetch', async (url: string) => {
    asked.push(url)
    // The word `image` as a page's content stands for a picture; everything else is answered as
    // HTML, with a status of success.
    return pages[url] === 'image'
      ? new Response('', { headers: { 'content-type': 'image/png' } })
      : new Response(pages[url] ?? '<head></head>', { headers: { 'content-type': 'text/html' } })
  })
  return asked
}
afterEach(() => vi.unstubAllGlobals())

// `co.uk` alone has no third label to keep, and so stays whole.
test.each([
  ['news.site.co.uk', 'site.co.uk'],
  ['site.co.uk', 'site.co.uk'],
  ['co.uk', 'co.uk'],
  ['a.b.site.dev', 'site.dev'],
  ['intranet', 'intranet'],
])('the root domain of %s is %s', (host, root) => {
  expect(extractRootDomain(host)).toBe(root)
})

test('knows the domains of providers, its own before cached ones', () => {
  // The file must be there before the first lookup, since the domains are read once and then kept.
  mkdirSync(getHomeConfigDir(), { recursive: true })
  // `github` loses to the built-in entry, and `bad` is dropped because its value is no string.
  const cached = { github: 'wrong.example', other: 'other.example', bad: 5 }
  writeFileSync(join(getHomeConfigDir(), 'provider-domains.json'), JSON.stringify(cached))
  expect(['Gmail', 'github', 'other', 'bad'].map(getProviderDomain)).toEqual([
    'mail.google.com',
    'github.com',
    'other.example',
    undefined,
  ])
})

test('composes a logo address without asking the network', () => {
  const asked = serve({})
  expect(getLogoUrl('https://mcp.service.dev/x')).toMatch(
    /faviconV2\?client=SOCIAL&.*&url=https:\/\/service\.dev$/,
  )
  // A known provider decides, whatever the address says.
  expect(getLogoUrl('https://x.dev', 'slack')).toMatch(/url=https:\/\/slack\.com$/)
  for (const url of [
    'http://127.0.0.1:80',
    'http://localhost',
    'http://[::1]/',
    'http://nas.local',
    'nonsense',
  ]) {
    expect(getLogoUrl(url)).toBeUndefined()
  }
  expect(asked).toEqual([])
})

test('finds the best logo of a site, and asks no other than its own', async () => {
  serve({ 'https://mcp.a.dev/favicon.png': 'image', 'https://a.dev/favicon.svg': 'image' })
  // The full host is searched before its root domain, so its PNG wins although the SVG comes
  // earlier in the list of paths.
  expect(await getHighQualityLogoUrl('https://mcp.a.dev/sse')).toBe('https://mcp.a.dev/favicon.png')
  // No usual path has a picture here, so the icon must come from the page's head, with its tag in
  // capitals and its address relative.
  serve({
    'https://a.dev': '<HEAD lang="en"><link href="img/i.png" rel="Shortcut Icon"></HEAD>',
    'https://a.dev/img/i.png': 'image',
  })
  expect(await getHighQualityLogoUrl('https://mcp.a.dev')).toBe('https://a.dev/img/i.png')
  serve({})
  // When nothing is found, the favicon service is given the full host, where `getLogoUrl` would
  // give the root domain.
  expect(await getHighQualityLogoUrl('https://mcp.a.dev')).toMatch(/url=https:\/\/mcp\.a\.dev$/)
  const asked = serve({})
  expect(await getHighQualityLogoUrl('http://localhost:3000')).toBeUndefined()
  expect(asked).toEqual([])
})

test('reads the icons of a page and picks the best', async () => {
  const link = (rel: string, size: number) =>
    `<link rel='${rel}' sizes="${size}x${size}" href="/${size}.png">`
  serve({
    'https://a.dev/app/': `<head>${link('icon', 16)}${link('mask-icon', 512)}${link('apple-touch-icon', 192)}</head>`,
  })
  const candidates = await parseFaviconsFromHtml('https://a.dev/app/')
  // The mask icon is left out, although it is the largest.
  expect(candidates.map((icon) => icon.href)).toEqual(['https://a.dev/16.png', 'https://a.dev/192.png'])
  expect(pickBestFavicon(candidates)).toBe('https://a.dev/192.png')
  // Between these two small sizes the larger one gets no preference, and the first stays.
  expect(
    pickBestFavicon([
      { href: 'a', sizes: '16x16' },
      { href: 'b', sizes: '32x32' },
    ]),
  ).toBe('a')
  // An SVG wins even without a stated size.
  expect(pickBestFavicon([...candidates, { href: 'c.svg' }])).toBe('c.svg')
  expect(pickBestFavicon([])).toBeUndefined()
})
