/*
 * Finds a logo's address for a service, from its provider's name or its web address. `getLogoUrl`
 * composes an answer at once, while `getHighQualityLogoUrl` sends requests to see what really
 * exists. Both try a fixed icon first, then the provider's known domain, then the host of the
 * service's address, and both end at the same favicon service. They share the table of fixed icons
 * and the domains, which are loaded on first use.
 */
import { join } from 'node:path'
import { debug } from '@lumet/core/scoped-logger'
import { getHomeConfigDir } from '../config/user-folder'
import { parseFaviconsFromHtml, pickBestFavicon } from './favicons'
import { readJsonFileSync } from './json-files'

/**
 * The keys must be in lower case, because names are lowered before the lookup.
 */
const STATIC_PROVIDER_DOMAINS = {
  gmail: 'mail.google.com',
  'google-calendar': 'calendar.google.com',
  calendar: 'calendar.google.com',
  'google-drive': 'drive.google.com',
  drive: 'drive.google.com',
  'google-docs': 'docs.google.com',
  'google-sheets': 'sheets.google.com',
  outlook: 'outlook.live.com',
  'microsoft-calendar': 'outlook.live.com',
  onedrive: 'onedrive.live.com',
  teams: 'teams.microsoft.com',
  sharepoint: 'sharepoint.com',
  github: 'github.com',
  linear: 'linear.app',
  slack: 'slack.com',
  notion: 'notion.so',
}

const OFFICE_ICONS =
  'https://res-1.cdn.office.net/files/fabric-cdn-prod_20230815.002/assets/brand-icons/product/svg'

/** Icons that the favicon service does not know well. One found broken is removed until the process ends. */
const providerIconUrls = new Map([
  ['docs', 'https://ssl.gstatic.com/docs/documents/images/kix-favicon7.ico'],
  ['sheets', 'https://ssl.gstatic.com/docs/spreadsheets/favicon3.ico'],
  ['google-docs', 'https://ssl.gstatic.com/docs/documents/images/kix-favicon7.ico'],
  ['google-sheets', 'https://ssl.gstatic.com/docs/spreadsheets/favicon3.ico'],
  ['outlook', `${OFFICE_ICONS}/outlook_48x1.svg`],
  ['microsoft-calendar', `${OFFICE_ICONS}/outlook_48x1.svg`],
  ['teams', `${OFFICE_ICONS}/teams_48x1.svg`],
  ['sharepoint', `${OFFICE_ICONS}/sharepoint_48x1.svg`],
])

/**
 * Tried in this order, and the first that is an image wins.
 */
const HIGH_RES_FAVICON_PATHS = [
  '/favicon.svg',
  '/apple-touch-icon.png',
  '/favicon.png',
  '/android-chrome-512x512.png',
  '/fluidicon.png',
  '/icon.svg',
]

/** Country domains under which names are registered one level deeper. */
const SHARED_SUFFIXES = new Set(['co.uk', 'com.au', 'co.nz', 'co.jp', 'com.br', 'co.in'])

/**
 * Filled by the first lookup and then kept, so later changes to the cached file show only in a new
 * process.
 */
let providerDomains: Map<string, string> | undefined

export function getProviderDomain(provider: string): string | undefined {
  // Of two entries with the same key the later one wins, so the built-in domains must come last.
  providerDomains ??= new Map([...loadCachedDomains(), ...Object.entries(STATIC_PROVIDER_DOMAINS)])
  return providerDomains.get(provider.toLowerCase())
}

function loadCachedDomains(): [string, string][] {
  try {
    const cached = readJsonFileSync(join(getHomeConfigDir(), 'provider-domains.json')) as object
    const domains = Object.entries(cached).filter(
      (entry): entry is [string, string] => typeof entry[1] === 'string',
    )
    if (domains.length > 0) debug(`[logo] Loaded ${domains.length} cached provider domains`)
    return domains
  } catch {
    return []
  }
}

export function extractRootDomain(host: string): string {
  const labels = host.split('.')
  // For `news.site.co.uk` the last two labels are a shared suffix, so three are kept:
  // `site.co.uk`. From `a.b.site.dev` two remain, and a single label stays as it is.
  return labels.slice(SHARED_SUFFIXES.has(labels.slice(-2).join('.')) ? -3 : -2).join('.')
}

/** A logo's address at once, without asking the network. */
export function getLogoUrl(serviceUrl: string, provider?: string): string | undefined {
  const icon = provider && providerIconUrls.get(provider.toLowerCase())
  if (icon) return icon
  const domain = provider && getProviderDomain(provider)
  if (domain) return getServiceLogo(domain)
  const host = getPublicHost(serviceUrl)
  return host && getServiceLogo(extractRootDomain(host))
}

/** The best logo that the service's own site offers. */
export async function getHighQualityLogoUrl(
  serviceUrl: string,
  provider?: string,
): Promise<string | undefined> {
  const key = provider?.toLowerCase() ?? ''
  const icon = providerIconUrls.get(key)
  if (icon) {
    if (await isImage(icon)) return icon
    // `getLogoUrl` reads the same table, so from now on it no longer gives this address either.
    providerIconUrls.delete(key)
    debug(`[logo] Direct icon URL broken for "${provider}", falling back to favicon API`)
  }
  const domain = getProviderDomain(key)
  const host = domain ?? getPublicHost(serviceUrl)
  if (!host) return undefined
  // The set saves a second search when the host already is its own root domain.
  for (const site of new Set([host, extractRootDomain(host)])) {
    const found = await probeSite(site)
    if (found) return found
  }
  return getServiceLogo(host)
}

/**
 * The requests go out one after another: a site that never answers takes up to 18 seconds, six
 * paths of 3 seconds each, before its page is even read.
 */
async function probeSite(domain: string): Promise<string | undefined> {
  for (const path of HIGH_RES_FAVICON_PATHS) {
    const url = `https://${domain}${path}`
    if (await isImage(url)) return url
  }
  const named = pickBestFavicon(await parseFaviconsFromHtml(`https://${domain}`))
  // A page may name an icon that does not exist, so this one is tested like the others.
  return named && (await isImage(named)) ? named : undefined
}

/** Many sites answer every address with their start page, which is no logo. */
async function isImage(url: string): Promise<boolean> {
  try {
    // HEAD brings the headers without the picture. When the time runs out, `fetch` rejects, and
    // the address counts as no image.
    const response = await fetch(url, { method: 'HEAD', signal: AbortSignal.timeout(3000) })
    // An answer that states no content type passes, since only HTML is ruled out.
    return response.ok && !response.headers.get('content-type')?.startsWith('text/html')
  } catch {
    return false
  }
}

function getServiceLogo(domain: string): string {
  const query = `client=SOCIAL&type=FAVICON&fallback_opts=TYPE,SIZE,URL&size=128&url=https://${domain}`
  return `https://t3.gstatic.com/faviconV2?${query}`
}

/** Nothing for a local service, which no outside service should hear of. */
function getPublicHost(url: string): string | undefined {
  const host = URL.canParse(url) ? new URL(url).hostname : ''
  // The pattern catches hosts of digits and dots alone, and those in brackets, as a URL writes
  // IPv6. Numeric addresses thus count as local wherever they lead.
  const isLocal = host === 'localhost' || host.endsWith('.local') || /^[\d.]+$|^\[/.test(host)
  return host && !isLocal ? host : undefined
}
