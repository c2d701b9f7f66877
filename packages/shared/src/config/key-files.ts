import { existsSync, readdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { getOrvanConfigDir } from '../utils/orvan-config-dir'
import { followLinks } from '../utils/path-containment'
import { normalizePath } from '../utils/paths'
import { getConfigDir, getHomeConfigDir, getUserDataDir } from './user-folder'

/** Files and folders of the user's home whose holder gets in elsewhere. */
const HOME_KEYS = [
  '.ssh',
  '.gnupg',
  '.aws',
  '.azure',
  '.kube',
  '.config/gcloud',
  '.config/gh',
  '.docker/config.json',
  '.netrc',
  '_netrc',
  '.pgpass',
  '.pg_service.conf',
  '.my.cnf',
  '.dbt/profiles.yml',
  '.databrickscfg',
  '.snowflake',
  '.git-credentials',
  '.config/git/credentials',
  '.cargo/credentials.toml',
  '.vault-token',
  '.npmrc',
  '.pypirc',
  '.m2/settings.xml',
  '.config/rclone',
  // The passwords that a browser keeps.
  '.mozilla/firefox',
  'snap/firefox',
  'Library/Application Support/Firefox',
  // On a desktop without a keyring, everybody knows what these are encrypted with.
  '.config/google-chrome',
  '.config/chromium',
  'snap/chromium',
  // What was typed, often with a password in it.
  '.bash_history',
  '.zsh_history',
  '.local/share/fish/fish_history',
  '.psql_history',
  '.mysql_history',
  '.sqlite_history',
  '.python_history',
  '.node_repl_history',
]

/** What holds keys and logins in a folder of the app's, with the copies that a change or damage leaves beside it. */
const APP_KEYS: [folder: () => string, files: RegExp][] = [
  // The keys of the models, the sign-in, and the logins of the chat channels.
  [getOrvanConfigDir, /^(settings\.json|oauth_creds\.json|channels(\/|$))/],
  // The tokens of other servers, and the sites that the user is signed in to in the windows of those.
  [getConfigDir, /^(config\.json|servers(\/|$))/],
  // The credentials, and the data sources with their passwords.
  [getHomeConfigDir, /^[^/]+\.enc/],
  // The sites that the user is signed in to in the built-in browser, which hardly encrypts that.
  [getUserDataDir, /^desktop(\/|$)/],
]
const WHATSAPP_LOGIN = /\/whatsapp-auth(\/|$)/

/** Some systems take capitals for small letters. */
const fold = (path: string) => normalizePath(path).toLowerCase()
const bothNames = (path: string) => [...new Set([fold(path), fold(followLinks(path))])]
const isInside = (folder: string, path: string) => path === folder || path.startsWith(`${folder}/`)

export interface KeyFiles {
  /** By its name, or where links lead. */
  include(path: string): boolean
  /** Whether any may lie somewhere below the folder. */
  mayLieIn(folder: string): boolean
}

/** For whoever asks about many paths. */
export function findKeyFiles(): KeyFiles {
  const home = HOME_KEYS.flatMap((name) => bothNames(join(homedir(), name)))
  const app = findAppKeys()
  const places = [...home, ...app.folders]
  return {
    include: (path) =>
      bothNames(path).some((name) => home.some((key) => isInside(key, name)) || app.include(name)),
    mayLieIn: (folder) =>
      bothNames(folder).some((name) => places.some((place) => isInside(name.replace(/\/$/, ''), place))),
  }
}

function findAppKeys() {
  const places = APP_KEYS.flatMap(([getFolder, files]) =>
    bothNames(getFolder()).map((folder) => ({ folder, files })),
  )
  return {
    folders: places.map(({ folder }) => folder),
    include: (name: string) =>
      WHATSAPP_LOGIN.test(name) ||
      places.some(({ folder, files }) => isInside(folder, name) && files.test(name.slice(folder.length + 1))),
  }
}

export const isKeyFile = (path: string): boolean => findKeyFiles().include(path)

/** The app's own alone: others a user may hand out. */
export const isAppKeyFile = (path: string): boolean => bothNames(path).some(findAppKeys().include)

/** Those that there are beside the app's own, by their real names. */
export function listUserKeys(): string[] {
  const places = HOME_KEYS.map((name) => join(homedir(), name))
  return [...new Set(places.filter((place) => existsSync(place)).map(followLinks))]
}

export interface AppFolder {
  path: string
  keys: string[]
  others: string[]
}

/** The app's folders that hold keys. */
export function listAppFolders(): AppFolder[] {
  const { include } = findAppKeys()
  const paths = new Set(APP_KEYS.map(([getFolder]) => followLinks(getFolder())))
  return [...paths]
    .filter((path) => existsSync(path))
    .map((path) => {
      const entries = listNames(path).map((name) => join(path, name))
      const isKey = (entry: string) => include(fold(entry))
      return { path, keys: entries.filter(isKey), others: entries.filter((entry) => !isKey(entry)) }
    })
}

/** The logins of WhatsApp, which lie in the workspaces. */
export function listChatLogins(): string[] {
  const workspaces = followLinks(join(getConfigDir(), 'workspaces'))
  return listNames(workspaces)
    .map((name) => join(workspaces, name, 'messaging', 'whatsapp-auth'))
    .filter((place) => existsSync(place))
}

function listNames(folder: string): string[] {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}
