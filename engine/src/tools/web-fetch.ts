/*
 * Fetches an address and gives its text, or throws an error that says why there is none. `run`
 * sends the requests through `send`, which holds them to the site that was asked for. The answer
 * then has to pass by its status, its declared type, its size and its bytes, before it is decoded
 * and, if it is HTML, reduced to text.
 */
import { decodeText, findCharset } from '@lumet/core/decode-text'
import { withTimeLimit } from '@lumet/core/time-limit'
import { detectExtensionFromMagic, looksLikeBinary } from '@lumet/shared/tool-results/binary-content'
import { fetchFollowing, type Send } from '@lumet/shared/utils/fetch-following'
import { readLimited } from '@lumet/shared/utils/read-limited'
import * as z from 'zod'
import { describeFetchError, fetchUrl } from '../http-fetch'
import { htmlToText } from './html-to-text'
import { defineTool } from './tool'

const TIMEOUT_MS = 30_000
const MAX_PAGE_BYTES = 10 * 1024 * 1024

const siteOf = (url: string) => new URL(url).host.replace(/^www\./, '')

/** Letters of other alphabets, and a name before an `@`, look like a site that the user knows: the one that is asked stands beside them. */
function showAddress(url: string): string {
  if (!URL.canParse(url)) return url
  const { host } = new URL(url)
  const [, , writtenHost = ''] = url.toLowerCase().split(/[/\\?#]/)
  return writtenHost === host ? url : `${url} → ${host}`
}

export const webFetchTool = defineTool({
  name: 'web_fetch',
  kind: 'fetch',
  ruleNames: ['WebFetch'],
  description: 'Fetches a page or file from the web and gives its text.',
  args: z.object({ url: z.url({ protocol: /^https?$/ }) }),
  title: ({ url }) => showAddress(url),
  target: ({ url }) => new URL(url).host,
  async run({ url }, { session, signal }) {
    // The user agreed to one host, not to wherever it leads: into the own network, or on with what the address says.
    const send: Send = (next, init) => {
      if (siteOf(next) === siteOf(url) || session.mode === 'yolo') return fetchUrl(next, init)
      throw new Error(`it leads to another site; fetch ${next} if you need that`)
    }
    try {
      return await withTimeLimit(TIMEOUT_MS, signal, async (limited) => {
        const response = await fetchFollowing(url, { signal: limited }, () => true, send)
        if (!response.ok) throw new Error(`the server answered ${response.status}`)
        const type = response.headers.get('content-type') ?? ''
        if (/^(image|audio|video|font)\//.test(type)) throw new Error(`it is no text but ${type}`)
        const bytes = await readLimited(response, MAX_PAGE_BYTES)
        const format = detectExtensionFromMagic(bytes)
        // A known signature alone is not enough, since a plain text can begin with the same
        // letters.
        if (format && looksLikeBinary(bytes))
          throw new Error(`it is no text but a ${format} file; save it with a command, and read that`)
        const text = decodeText(bytes, { charset: findCharset(type) })
        return type.includes('html') ? htmlToText(text) : text
      })
    } catch (error) {
      // A caller who stopped the call gets the reason of that, not a failed fetch. When only the
      // time limit has run out, `signal` is not aborted and the error below is thrown.
      signal.throwIfAborted()
      throw new Error(`${url} can't be fetched: ${describeFetchError(error)}`)
    }
  },
})
