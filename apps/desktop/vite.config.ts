import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { BRAND } from '../../packages/shared/src/config/branding.ts'

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** Those of parts that load later go into the head: without it, their layers would count less than the page's reset. */
const LAYERS = '<style>@layer properties, theme, base, components, utilities;</style>'

/** The page shows them before any of its code has loaded. */
const brandInPages = {
  name: 'brand-in-pages',
  transformIndexHtml: {
    order: 'pre' as const,
    handler(html: string) {
      const file = BRAND.assets.rendererSymbol
      const type = file.endsWith('.svg') ? 'image/svg+xml' : 'image/png'
      const symbol = readFileSync(folder(`../../${file}`)).toString('base64')
      return html.replaceAll('%APP_NAME%', BRAND.appName).replace('%SYMBOL%', `data:${type};base64,${symbol}`)
    },
  },
}

/** In the head they would hold up the window's first colours, which stand in the page itself. */
const stylesheetsLast = {
  name: 'stylesheets-last',
  transformIndexHtml: {
    order: 'post' as const,
    handler(html: string) {
      const links = html.match(/ *<link rel="stylesheet".*>\n/g) ?? []
      return links
        .reduce((rest, link) => rest.replace(link, ''), html)
        .replace(/ *<\/head>/, `    ${LAYERS}\n$&`)
        .replace(/ *<\/body>/, `${links.join('')}$&`)
    },
  },
}

/** The app's pages; in the mode "gallery" the developers' page, which would split the code of the others. */
export default defineConfig(({ mode }) => ({
  root: folder('./renderer'),
  // The pages are served from a loopback address and must not depend on the path that they lie under.
  base: './',
  resolve: { alias: { '@lumet/ui': folder('../../packages/ui/src'), '@': folder('./renderer') } },
  plugins: [react(), tailwindcss(), brandInPages, stylesheetsLast],
  define: { 'process.env.LUMET_BRAND': JSON.stringify(process.env.LUMET_BRAND ?? '') },
  // Their parts, such as the highlighter's languages, are fetched when they are needed.
  worker: { format: 'es' },
  optimizeDeps: {
    // What only samples use, too: a library found later would bring a second React.
    entries: ['*.html', 'playground/**/*.tsx'],
    // The development server would find these too late, when their worker already waits for them.
    include: ['shiki/core', 'shiki/engine/oniguruma', 'shiki/langs', 'shiki/themes', 'shiki/wasm'],
  },
  build: {
    outDir: folder('../../build/pages'),
    emptyOutDir: true,
    target: 'chrome120',
    // The colour function `light-dark` would be replaced by one that doesn't know the page's own choice.
    cssTarget: 'chrome123',
    sourcemap: true,
    chunkSizeWarningLimit: 4000,
    // A data address for a script or a worker would break the pages' content policy.
    assetsInlineLimit: (file) => (/\.(png|svg|gif|webp)$/.test(file) ? undefined : false),
    rolldownOptions: {
      // Libraries address React's compiler with them; a build has nothing to say about that.
      checks: { moduleLevelDirective: false },
      input:
        mode === 'gallery'
          ? folder('./renderer/playground.html')
          : [folder('./renderer/index.html'), folder('./renderer/browser.html')],
    },
  },
}))
