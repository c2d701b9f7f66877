/*
 * Types requests about the machine and the app: system theme, versions, opening files and links,
 * release notes and Git Bash. Nearly all use the local variants of the contract helpers;
 * `getGitBranch` alone uses `call`, so keep that difference when moving or adding an entry.
 */
import type { GitBashStatus, SuccessResult } from '../app-requests'
import { call, localCall, localPush } from '../contract'
import type { DeepLinkTarget } from '../deep-link'

/**
 * `getSystemTheme` answers with a bare boolean, which the matching push names `isDark`. Browsing
 * for Git Bash and setting its path are separate requests: the first may give null, which must be
 * ruled out before the second, as that takes only a string.
 */
export const SYSTEM = {
  debugLog: localCall<(...values: unknown[]) => Promise<void>>('debug:log'),
  getSystemTheme: localCall<() => Promise<boolean>>('theme:getSystemPreference'),
  onSystemThemeChange: localPush<[isDark: boolean]>('theme:systemChanged'),
  getVersions: localCall<() => Promise<{ node: string }>>('system:versions'),
  getHomeDir: localCall<() => Promise<string>>('system:homeDir'),
  isDebugMode: localCall<() => Promise<boolean>>('system:isDebugMode'),
  openUrl: localCall<(url: string) => Promise<void>>('shell:openUrl'),
  openFile: localCall<(path: string) => Promise<void>>('shell:openFile'),
  showInFolder: localCall<(path: string) => Promise<void>>('shell:showInFolder'),
  onDeepLinkNavigate: localPush<[target: DeepLinkTarget]>('deeplink:navigate'),
  getReleaseNotes: localCall<() => Promise<string>>('releaseNotes:get'),
  getLatestReleaseVersion: localCall<() => Promise<string | undefined>>('releaseNotes:getLatestVersion'),
  getGitBranch: call<(folder: string) => Promise<string | null>>('git:getBranch'),
  checkGitBash: localCall<() => Promise<GitBashStatus>>('gitbash:check'),
  browseForGitBash: localCall<() => Promise<string | null>>('gitbash:browse'),
  setGitBashPath: localCall<(path: string) => Promise<SuccessResult>>('gitbash:setPath'),
}
