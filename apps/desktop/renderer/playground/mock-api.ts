/*
 * Gives the app's components a desktop API inside a plain browser page. Most calls return a fixed
 * answer, log what they were asked, or do both. The messaging calls come from a mock with state of
 * its own, and stopping or killing a task goes on to the gallery's callbacks. The object is put on
 * the window as the module loads, beside a handle for changing the messaging state.
 */
import type { DesktopApi } from '../../transport/desktop-api'
import { mockBackgroundTaskCallbacks, mockInputCallbacks } from './mock-callbacks'
import { mockFiles, mockSessionFiles } from './mock-records'
import { log, silentListener } from './mock-log'
import { mockMessagingApi, playgroundMessagingHandle, type PlaygroundMessagingHandle } from './mock-messaging'

/**
 * Optional, because the handle is there only once ensureMockDesktopApi has run.
 */
declare global {
  interface Window {
    __playgroundMessaging?: PlaygroundMessagingHandle
  }
}

/** The calls that the shown components make. Any other is missing: whoever can do without it asks first. */
export const mockDesktopApi = {
  ...mockMessagingApi,
  isDebugMode: async () => true,
  getRuntimeEnvironment: () => 'desktop',
  isServerModeOffered: () => true,
  isServerElsewhere: () => false,
  isViewOffered: () => true,
  // There are no web pages to list.
  isChannelAvailable: (channel: string) => channel !== 'browser-pane:list',
  getTransportConnectionState: async () => ({ mode: 'local', status: 'connected' }),

  // Git Bash is reported as missing on Windows, which lets its setup be shown. The path from
  // browseForGitBash ends in bash.exe, so setGitBashPath accepts it.
  checkGitBash: async () => ({ found: false, path: null, platform: 'win32' }),
  browseForGitBash: async () => 'C:\\Program Files\\Git\\bin\\bash.exe',
  async setGitBashPath(path: string) {
    log('setGitBashPath', path)
    // Only the ending counts, in lower case: a path to bash.exe succeeds, and one to sh.exe gives
    // the error.
    return path.endsWith('bash.exe') ? { success: true } : { success: false, error: 'No bash.exe' }
  },
  listOrvanProviders: async () => ({ providers: [] }),
  deferSetup: async () => ({ success: true }),

  // The pickers choose nothing: an empty list here, and null for a folder.
  async openFileDialog() {
    log('openFileDialog')
    return []
  },
  async readFileAttachment(path: string) {
    log('readFileAttachment', path)
    return null
  },
  // Logs the name alone, since the image data would flood the console.
  async generateThumbnail(_base64: string, _mimeType: string) {
    log('generateThumbnail')
    return null
  },
  async openFolderDialog() {
    log('openFolderDialog')
    return null
  },
  async openFile(path: string) {
    log('openFile', path)
    // An alert holds up the page, so the promise resolves only after it was dismissed.
    alert(`Would open file in system editor:\n${path}`)
  },
  async showInFolder(path: string) {
    log('showInFolder', path)
    alert(`Would reveal in file manager:\n${path}`)
  },

  readFile: async () => '# Revenue\n\nIt rose by a tenth in March.\n',
  getHomeDir: async () => '/home/me',
  getGitBranch: async () => 'main',
  getTavrelKbSessionCitations: async () => ({ success: true, citations: [] }),
  onTavrelKbSessionCitationsChanged: silentListener('onTavrelKbSessionCitationsChanged'),
  // For the folder /work and the path src/app.ts, the result has the name app.ts, the path
  // /work/src/app.ts and the type file. A dot anywhere in the path makes it a file; without one it
  // counts as a directory.
  async searchFiles(folder: string, query: string) {
    log('searchFiles', folder, query)
    // Only the path is put in lower case, so the query has to come in lower case already.
    return mockFiles
      .filter((path) => path.toLowerCase().includes(query))
      .map((path) => ({
        name: path.split('/').at(-1)!,
        path: `${folder}/${path}`,
        relativePath: path,
        type: path.includes('.') ? 'file' : 'directory',
      }))
  },

  async getTaskOutput(taskId: string) {
    log('getTaskOutput', taskId)
    return [
      `Output for task ${taskId}:`,
      '',
      'This is a mock output in the playground.',
      'In the real app, this would show the actual task output.',
    ].join('\n')
  },
  // The session plays no part: the callback writes the task's id to the console, and the answer is
  // success for any id.
  async killShell(_sessionId: string, taskId: string) {
    mockBackgroundTaskCallbacks.onKillTask(taskId)
    return { success: true }
  },
  cancelProcessing: async () => mockInputCallbacks.onStop(),
  async getPendingPlanExecution(sessionId: string) {
    log('getPendingPlanExecution', sessionId)
    return null
  },
  async getSessionFiles(sessionId: string) {
    log('getSessionFiles', sessionId)
    return mockSessionFiles
  },
  // Only logs. The listener for changed files is silent, so watching never brings a change.
  watchSessionFiles: (sessionId: string) => log('watchSessionFiles', sessionId),
  unwatchSessionFiles: () => log('unwatchSessionFiles'),
  onSessionFilesChanged: silentListener('onSessionFilesChanged'),
  onSessionsChanged: silentListener('onSessionsChanged'),
  onSessionListRefreshStateChanged: silentListener('onSessionListRefreshStateChanged'),
  onReconnected: silentListener('onReconnected'),

  listViews: async () => [],
  onLabelsChanged: silentListener('onLabelsChanged'),
  onOrvanSettingsChanged: silentListener('onOrvanSettingsChanged'),
  onWorkspaceSettingsChanged: silentListener('onWorkspaceSettingsChanged'),
  readWorkspaceImage: async () => null,
  getLogoUrl: async () => null,
  // The query nowhere is the way to an empty result. Any other finds the session s6, with a count
  // of 12 but no matches listed.
  searchSessionContent: async (_workspaceId: string, query: string) =>
    query === 'nowhere' ? [] : [{ sessionId: 's6', matchCount: 12, matches: [] }],

  getTavrelDataSources: async () => [],
  getSessionDataSource: async () => null,
  getBoundTavrelDataSource: async () => null,

  // A fixed answer: what writePreferences receives is logged and doesn't come back here.
  readPreferences: async () => ({ diffViewerSettings: { showFilePath: true, expandedSections: {} } }),
  onPreferencesChanged: silentListener('onPreferencesChanged'),
  async writePreferences(preferences: unknown) {
    log('writePreferences', preferences)
  },
  getAutoCapitalisation: async () => false,
  getSendMessageKey: async () => 'enter',
  getSpellCheck: async () => true,
  getVoiceEnabled: async () => false,

  browserPane: {
    async focus(instanceId: string) {
      log('browserPane.focus', instanceId)
    },
  },
}

/** Gives a page without a main process an API that lives inside the page. Leaves a real one alone. */
export function ensureMockDesktopApi(): void {
  // The API and the handle are checked separately, so a second call changes nothing, and a page
  // with a real API still gets the handle.
  if (!window.desktopApi) {
    // The mock has only some of the calls, so the cast goes through unknown, and the compiler
    // won't report one that a component needs and the mock lacks.
    window.desktopApi = mockDesktopApi as unknown as DesktopApi
    console.log('[Playground] Mock desktopApi installed')
  }
  if (!window.__playgroundMessaging) {
    window.__playgroundMessaging = playgroundMessagingHandle
    console.log('[Playground] Exposed __playgroundMessaging handle')
  }
}

// Modules that read the API while they load find it, if the page's entry imports this one first.
ensureMockDesktopApi()
