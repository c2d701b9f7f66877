/*
 * Renders the workspace creation screen against two stubbed desktop calls, which are put in place
 * at module load and so before the screen can call them.
 */
import { WorkspaceCreationScreen } from '@/components/workspace/WorkspaceCreationScreen'
import { PlaygroundAppShellProvider } from '../PlaygroundAppShellProvider'

Object.assign(window.desktopApi, {
  // The slug "sales" counts as taken; another one, such as "shop", resolves to exists: false with
  // the path /home/ana/shop.
  checkWorkspaceSlug: (slug: string) =>
    Promise.resolve({ exists: slug === 'sales', path: `/home/ana/${slug}` }),
  openFolderDialog: () =>
    Promise.resolve('/home/ana/projects/a-quite-long-folder-name/that-does-not-fit/sales'),
})

export default function AddWorkspace() {
  return (
    <PlaygroundAppShellProvider>
      <WorkspaceCreationScreen onCreated={() => {}} onClose={() => {}} />
    </PlaygroundAppShellProvider>
  )
}
