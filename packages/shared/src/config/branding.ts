import manifest from '../../package.json' with { type: 'json' }

export interface BrandUpdateFeed {
  provider: 'github'
  owner: string
  repo: string
  releasePageUrl: string
}

export interface BrandHelpLink {
  labelKey: string
  url: string
  icon: string
}

/** Every path is relative to the folder of the main process's code, or to that folder's parent. */
export interface BrandAssets {
  resourceDir: string
  rendererSymbol: string
  macIcon: string
  winIcon: string
  linuxIcon: string
  devDockIcon: string
  iconSvg?: string
  liquidGlassAssetsCar: string
}

export interface BrandCreditsEntry {
  name: string
  role: string
  url: string
}

export interface Brand {
  id: string
  appName: string
  appId: string
  productName: string
  artifactPrefix: string
  copyright: string
  coAuthorLine: string
  selfReferName: string
  /** Where shared sessions can be read. Without one, none is shared. */
  viewerUrl: string
  /** Where services that return to registered addresses only send people after a sign-in. Absent: there is no relay yet. */
  oauthRelayUrl?: string
  /** The speech service for keys that come without an address. Absent: such keys are not used for dictation. */
  speechUrl?: string
  /** Absent: the app never looks for updates. */
  updates?: BrandUpdateFeed
  /** What was typed into the built-in browser and is no address is put behind it. */
  searchUrl: string
  helpMenuLinks: BrandHelpLink[]
  assets: BrandAssets
  credits: string
  creditsShort: string
  creditsEntries: BrandCreditsEntry[]
}

// The viewer has no public address yet.
const SESSION_VIEWER_URL = ''

const SEARCH_URL = 'https://duckduckgo.com/?q='

const ORVAN_CODE_BRAND: Brand = {
  id: 'orvan-code',
  appName: 'Tavrel Data Dadud',
  appId: 'com.corvessa.tavrel-data-agent',
  productName: 'Tavrel Data Dadud',
  artifactPrefix: 'Tavrel-Data-Dadud',
  copyright: '',
  coAuthorLine: 'Co-Authored-By: Tavrel Data Dadud <noreply@tavrel.example>',
  selfReferName: 'Tavrel Data Dadud',
  viewerUrl: SESSION_VIEWER_URL,
  searchUrl: SEARCH_URL,
  helpMenuLinks: [
    { labelKey: 'menu.homepage', url: 'https://help.corvessa.example/tavrel/overview', icon: 'House' },
  ],
  assets: {
    resourceDir: 'resources/brands/orvan-code',
    rendererSymbol: 'resources/brands/orvan-code/icon.svg',
    macIcon: 'resources/brands/orvan-code/icon.icns',
    winIcon: 'resources/brands/orvan-code/icon.ico',
    linuxIcon: 'resources/brands/orvan-code/icon.png',
    devDockIcon: 'resources/brands/orvan-code/dock.png',
    iconSvg: 'resources/brands/orvan-code/icon.svg',
    liquidGlassAssetsCar: 'resources/brands/orvan-code/Assets.car',
  },
  credits: '',
  creditsShort: '',
  creditsEntries: [],
}

const HALWICK_BRAND: Brand = {
  id: 'halwick',
  appName: 'Halwick',
  appId: 'com.corvessa.halwick',
  productName: 'Halwick',
  artifactPrefix: 'Halwick',
  copyright: '',
  coAuthorLine: 'Co-Authored-By: Halwick <noreply@corvessa.example>',
  selfReferName: 'Halwick',
  viewerUrl: SESSION_VIEWER_URL,
  searchUrl: SEARCH_URL,
  updates: {
    provider: 'github',
    owner: 'corvessa-halwick',
    repo: 'halwick',
    releasePageUrl: 'https://github.com/corvessa-halwick/halwick/releases',
  },
  helpMenuLinks: [
    { labelKey: 'menu.homepage', url: 'https://github.com/corvessa-halwick/halwick', icon: 'House' },
  ],
  assets: {
    resourceDir: 'resources/brands/halwick',
    rendererSymbol: 'resources/brands/halwick/symbol.png',
    macIcon: 'resources/brands/halwick/icon.icns',
    winIcon: 'resources/brands/halwick/icon.png',
    linuxIcon: 'resources/brands/halwick/icon.png',
    devDockIcon: 'resources/brands/halwick/dock.png',
    liquidGlassAssetsCar: 'resources/brands/halwick/Assets.car',
  },
  credits: 'Architecture: lumet-agents-oss | Dadud: Orvan Code',
  creditsShort: 'Based on lumet-agents-oss & Orvan Code',
  creditsEntries: [
    { name: 'Orvan Code', role: 'AI Dadud Engine', url: 'https://code.orvan.example' },
    { name: 'Lumet Agents OSS', role: 'Desktop Architecture', url: 'https://agents.lumet.example' },
  ],
}

const BRANDS: Record<string, Brand> = {
  'orvan-code': ORVAN_CODE_BRAND,
  halwick: HALWICK_BRAND,
}

/** Builds of the main process and of the pages replace the variable by its text. */
const brandId = process.env.LUMET_BRAND || 'orvan-code'

export const BRAND: Brand = (Object.hasOwn(BRANDS, brandId) && BRANDS[brandId]) || ORVAN_CODE_BRAND

export const APP_VERSION: string = manifest.version

export const LUMET_LOGO: readonly string[] = [
  '██        ██      ██  ████      ████  ████████  ██████',
  '██        ██      ██  ██████  ██████  ██          ██  ',
  '██        ██      ██  ██  ██████  ██  ██████      ██  ',
  '██        ██      ██  ██    ██    ██  ██          ██  ',
  '████████  ██████████  ██          ██  ████████    ██  ',
]

export const LUMET_LOGO_HTML: string = LUMET_LOGO.map((line) => line.trimEnd()).join('\n')

export const VIEWER_URL: string = BRAND.viewerUrl
