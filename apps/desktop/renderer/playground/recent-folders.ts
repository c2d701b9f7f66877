const PROJECT = '/Users/demo/projects/lumet-agent'
const inProject = (...folders: string[]) => folders.map((folder) => `${PROJECT}/${folder}`)

const FOLDERS = {
  none: [],
  few: [PROJECT, ...inProject('apps/desktop', 'packages/ui')],
  many: [
    PROJECT,
    ...inProject('apps/desktop', 'apps/web', 'apps/cli'),
    ...inProject('packages/ui', 'packages/core', 'packages/shared', 'packages/server-core', 'scripts'),
  ],
}

export type RecentDirScenario = keyof typeof FOLDERS

/** Folders in which agents have worked, as many as a menu shall show. */
export const getRecentDirsForScenario = (scenario: RecentDirScenario): string[] => [...FOLDERS[scenario]]
