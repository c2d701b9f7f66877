/*
 * Renders the AI settings page in a full-height box. The desktop calls that supply its providers
 * are replaced at module load, before the component first renders, so the page gets these fixed
 * answers.
 */
import { AiSettingsPage } from '@/pages/settings/AiSettingsPage'
import { PlaygroundAppShellProvider } from '../PlaygroundAppShellProvider'

/**
 * Gives one entry per id, all with the same baseUrl: the first call below yields two entries, for
 * a and b. Both calls are spread into one openai list, which therefore mixes two base URLs.
 */
const models = (baseUrl: string, ...ids: string[]) => ids.map((id) => ({ id, baseUrl }))
Object.assign(window.desktopApi, {
  getModelProviders: () =>
    Promise.resolve({
      openai: [
        ...models('https://gateway.tavrel.example/v1', 'a', 'b'),
        ...models('http://localhost:1/v1', 'c'),
      ],
    }),
  listOrvanProviders: () =>
    Promise.resolve({
      providers: [{ id: 'tavrel-ai-gateway', label: 'Tavrel AI Gateway', uiGroup: 'tavrel' }],
    }),
})

export default function AiSettings() {
  return (
    <PlaygroundAppShellProvider>
      <div className="h-dvh">
        <AiSettingsPage />
      </div>
    </PlaygroundAppShellProvider>
  )
}
