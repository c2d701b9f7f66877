import { loadDeveloperTools } from './developer-tools'

// They must be there before React is. Only who asks for them runs what another program serves.
if (new URLSearchParams(window.location.search).has('devtools')) await loadDeveloperTools()
await import('./main')
