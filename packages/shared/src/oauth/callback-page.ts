/*
 * Builds the whole page as one string, with its style and script inside, so the browser needs no
 * second request for them. The outcome decides the heading, the hint, the colour and whether a
 * script runs. Text from the caller is escaped according to where it lands, in markup or in
 * script.
 */
import { escapeHtml } from '@lumet/core/escape-html'
import { LUMET_LOGO_HTML } from '../config/branding'

export interface CallbackPage {
  /**
   * Goes into the title of the window only; the heading is made from the outcome.
   */
  title: string
  isSuccess: boolean
  /**
   * Left out of the page after a success.
   */
  errorDetail?: string
  /** Leads back into the app. */
  deeplinkUrl?: string
}

/**
 * The class on main sets --tint, which its background and the heading then use.
 */
const STYLE = `
  :root { color-scheme: light dark; --accent: light-dark(#5b4bc4, #a99cff) }
  body { margin: 0; min-height: 100vh; display: grid; place-content: center; justify-items: center; gap: 48px;
    font: 16px/1.5 system-ui, sans-serif; text-align: center; background: light-dark(#fff, #1b1b1f) }
  pre { margin: 0; font: 6px/1 monospace; letter-spacing: -.05em; color: var(--accent) }
  main { padding: 24px 32px; border-radius: 12px; max-width: 28rem; overflow-wrap: anywhere;
    background: color-mix(in srgb, var(--tint) 12%, transparent) }
  .success { --tint: #2e9e5b } .failure { --tint: #d64545 }
  h1 { margin: 0; font-size: 1.1rem; color: var(--tint) }
  p { margin: 8px 0 0; opacity: .7 }
  a { display: inline-block; margin-top: 16px; padding: 6px 16px; border-radius: 8px; color: Canvas;
    background: var(--accent); text-decoration: none }
`

/** What the user's browser shows after a sign-in. */
export function generateCallbackPage({ title, isSuccess, errorDetail, deeplinkUrl }: CallbackPage): string {
  const status = isSuccess ? 'successful' : errorDetail ? `failed: ${errorDetail}` : 'failed'
  const hint = isSuccess
    ? 'You can now return to the application.'
    : 'Please close this window and try again.'
  const link = deeplinkUrl ? `<a href="${escapeHtml(deeplinkUrl)}">Orvan Code</a>` : ''
  const leave = deeplinkUrl ? `location.href = ${escapeScript(deeplinkUrl)}; ` : ''
  // After 1.5 seconds the page opens the app, if it has a link, and then closes. Browsers may
  // ignore close() for a tab that no script opened, so the hint and the link remain useful.
  const script = isSuccess ? `<script>setTimeout(() => { ${leave}close() }, 1500)</script>` : ''
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Lumet - ${escapeHtml(title)}</title>
<style>${STYLE}</style>
<pre aria-hidden="true">${LUMET_LOGO_HTML}</pre>
<main class="${isSuccess ? 'success' : 'failure'}">
<h1>Authorization ${escapeHtml(status)}</h1>
<p>${hint}</p>${link}
</main>${script}
</html>`
}

/**
 * JSON gives a valid string literal, but a "</script>" within it would still end the element,
 * hence the escaped "<".
 */
function escapeScript(text: string): string {
  return JSON.stringify(text).replace(/</g, '\\u003c')
}
