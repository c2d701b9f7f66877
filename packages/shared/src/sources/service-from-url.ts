/*
 * Guesses from a source's URL which Google, Microsoft or Slack service it talks to, and gives
 * undefined when the URL is absent, unparsable or unknown. The three guessing functions go through
 * readUrl, which lowercases host and path, so the tables must hold lowercase text. Hosts are
 * compared whole, so a look-alike such as googleapis.com.evil matches nothing. deriveServiceUrl
 * stands apart: it picks the URL from the block that fits the source's type.
 */
import type { FolderSourceConfig } from './source-types'

type ApiBlock = NonNullable<FolderSourceConfig['api']>
type GoogleService = NonNullable<ApiBlock['googleService']>
type MicrosoftService = NonNullable<ApiBlock['microsoftService']>

const GOOGLE_HOSTS: Record<string, GoogleService> = {
  'calendar.googleapis.com': 'calendar',
  'drive.googleapis.com': 'drive',
  'gmail.googleapis.com': 'gmail',
  'docs.googleapis.com': 'docs',
  'sheets.googleapis.com': 'sheets',
  'youtube.googleapis.com': 'youtube',
  'searchconsole.googleapis.com': 'searchconsole',
  'webmasters.googleapis.com': 'searchconsole',
}

const GOOGLE_PATHS: [string, GoogleService][] = [
  ['/calendar/', 'calendar'],
  ['/drive/', 'drive'],
  ['/gmail/', 'gmail'],
  ['/v1/documents', 'docs'],
  ['/documents/', 'docs'],
  ['/v4/spreadsheets', 'sheets'],
  ['/spreadsheets/', 'sheets'],
  ['/youtube/', 'youtube'],
  ['/webmasters/', 'searchconsole'],
]

/**
 * The first hit wins and a part may stand anywhere in the path, so order matters:
 * /v1.0/sites/a/drives holds both /drives and /sites, and is onedrive because /drives comes first.
 */
const MICROSOFT_PATHS: [string, MicrosoftService][] = [
  ['/me/messages', 'outlook'],
  ['/me/mailfolders', 'outlook'],
  ['/mail', 'outlook'],
  ['/me/calendar', 'microsoft-calendar'],
  ['/me/events', 'microsoft-calendar'],
  ['/me/drive', 'onedrive'],
  ['/drives', 'onedrive'],
  ['/teams', 'teams'],
  ['/chats', 'teams'],
  ['/sites', 'sharepoint'],
]

function readUrl(url: string | undefined): { host: string; path: string } | undefined {
  if (!url || !URL.canParse(url)) return undefined
  const { hostname, pathname } = new URL(url)
  return { host: hostname.toLowerCase(), path: pathname.toLowerCase() }
}

/** Which service's rights a sign-in has to ask for, where the configuration doesn't say. */
export function inferGoogleServiceFromUrl(url: string | undefined): GoogleService | undefined {
  const { host = '', path = '' } = readUrl(url) ?? {}
  // Only the shared host needs the path. A host such as sheets.googleapis.com settles the service
  // by itself.
  if (!/^(www\.)?googleapis\.com$/.test(host)) return GOOGLE_HOSTS[host]
  return GOOGLE_PATHS.find(([start]) => path.startsWith(start))?.[1]
}

export function inferSlackServiceFromUrl(url: string | undefined): 'full' | undefined {
  return /^(api\.)?slack\.com$/.test(readUrl(url)?.host ?? '') ? 'full' : undefined
}

export function inferMicrosoftServiceFromUrl(url: string | undefined): MicrosoftService | undefined {
  const { host = '', path = '' } = readUrl(url) ?? {}
  if (host === 'outlook.office.com' || host === 'outlook.office365.com') return 'outlook'
  if (host !== 'graph.microsoft.com') return undefined
  return MICROSOFT_PATHS.find(([part]) => path.includes(part))?.[1]
}

/** Scheme and host of the service that a source belongs to. */
export function deriveServiceUrl(
  config: Pick<FolderSourceConfig, 'type' | 'api' | 'mcp'>,
): string | undefined {
  const url =
    config.type === 'api' ? config.api?.baseUrl : config.type === 'mcp' ? config.mcp?.url : undefined
  if (!url || !URL.canParse(url)) return undefined
  const { protocol, hostname } = new URL(url)
  return `${protocol}//${hostname}`
}
