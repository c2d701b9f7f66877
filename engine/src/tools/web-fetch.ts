import { decodeText } from '@lumet/core/decode-text'
import { withTimeLimit } from '@lumet/core/time-limit'
import * as z from 'zod'
import { describeFetchError, fetchUrl } from '../http-fetch'
import { defineTool } from './tool'

const TIMEOUT_MS = 30_000

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' }

/** Good enough for a model to read; layout and scripts are dropped. */
function htmlToText(html: string): string {
  return html
    .replace(/<(script|style|noscript|svg)\b[\s\S]*?<\/\1\s*>/gi, '')
    .replace(/<!--[\s\S]*?-->/g, '')
    .replace(/<a\b[^>]*?\bhref="(https?:[^"]*)"[^>]*>([\s\S]*?)<\/a>/gi, '$2 ($1)')
    .replace(/<\/(p|div|li|tr|h[1-6]|section|article|pre)>|<br\s*\/?>/gi, '\n')
    .replace(/<[^>]+>/g, '')
    .replace(/&#(\d+);/g, (_, code: string) => String.fromCodePoint(Math.min(Number(code), 0x10ffff)))
    .replace(/&(\w+);/g, (whole, name: string) => ENTITIES[name] ?? whole)
    .replace(/[ \t]+/g, ' ')
    .replace(/\s*\n\s*\n\s*/g, '\n\n')
    .trim()
}

export const webFetchTool = defineTool({
  name: 'web_fetch',
  kind: 'fetch',
  ruleNames: ['WebFetch'],
  description: 'Fetches a page or file from the web and gives its text.',
  args: z.object({ url: z.url({ protocol: /^https?$/ }) }),
  title: ({ url }) => url,
  target: ({ url }) => new URL(url).host,
  async run({ url }, { signal }) {
    try {
      return await withTimeLimit(TIMEOUT_MS, signal, async (limited) => {
        const response = await fetchUrl(url, { signal: limited })
        if (!response.ok) throw new Error(`the server answered ${response.status}`)
        const type = response.headers.get('content-type') ?? ''
        if (/^(image|audio|video|font)\//.test(type)) throw new Error(`it is no text but ${type}`)
        const charset = /charset=["']?([\w-]+)/i.exec(type)?.[1]
        const text = decodeText(new Uint8Array(await response.arrayBuffer()), { charset })
        return type.includes('html') ? htmlToText(text) : text
      })
    } catch (error) {
      signal.throwIfAborted()
      throw new Error(`${url} can't be fetched: ${describeFetchError(error)}`)
    }
  },
})
