import { homedir } from 'node:os'
import { join } from 'node:path'

export const USER_FOLDER_NAME = '.lumet-dadud'

/** The folder of the app's settings and data; `LUMET_CONFIG_DIR` moves it. */
export function getConfigDir(): string {
  return process.env.LUMET_CONFIG_DIR || getHomeConfigDir()
}

/** For what belongs to the user rather than to one installation: credentials and the shipped guides. */
export function getHomeConfigDir(): string {
  return join(homedir(), USER_FOLDER_NAME)
}

/** What belongs to one running app, rather than to the user's settings; a second app needs a folder of its own. */
export function getUserDataDir(): string {
  return process.env.LUMET_USER_DATA_DIR || getConfigDir()
}
