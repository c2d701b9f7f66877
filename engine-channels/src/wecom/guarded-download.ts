/*
 * Judges the URL of a medium and downloads it over HTTPS into memory, within limits of time and
 * size. isSafeInboundMediaUrl looks at the URL's form and at the addresses behind its host;
 * guardedHttpsDownload then fetches it and checks the addresses again while connecting. The first
 * must run before the second, because Node does no lookup for a host that is already an IP
 * address.
 */
import { errorText } from '@lumet/core/error-text'
import type { UrlSafety } from '@lumet/shared/oauth/safe-url'
import { lookup, type LookupAddress } from 'node:dns'
import { lookup as lookupAll } from 'node:dns/promises'
import type { IncomingHttpHeaders } from 'node:http'
import { get } from 'node:https'
import { isIP, type LookupFunction } from 'node:net'
import { MAX_MEDIA_BYTES } from '@lumet/shared/utils/read-limited'
import { isPublicIpAddress } from './public-address'

const INACTIVITY_MS = 10_000
/**
 * Bounds the whole download: a server that sends a byte now and then would never trip the
 * inactivity limit.
 */
const LONGEST_DOWNLOAD_MS = 60_000

/** Messages name their media by address. Nobody may lead the channel into the networks around it with one. */
export async function isSafeInboundMediaUrl(text: string): Promise<UrlSafety> {
  const refuse = (reason: string): UrlSafety => ({ safe: false, reason })
  if (!URL.canParse(text)) return refuse('invalid URL')
  const { protocol, username, password, hostname } = new URL(text)
  if (protocol !== 'https:') return refuse('non-HTTPS protocol')
  if (username || password) return refuse('URL contains embedded credentials')
  // Removes the brackets of an IPv6 host and one final dot, so "[::1]" becomes "::1" and
  // "x.localhost." is known as local.
  const host = hostname.toLowerCase().replace(/^\[|\]$|\.$/g, '')
  if (/^$|(^|\.)localhost$|\.local$/.test(host)) return refuse('local hostname')
  if (isIP(host)) return isPublicIpAddress(host) ? { safe: true } : refuse(`private address ${host}`)
  if (!host.includes('.')) return refuse('bare hostname')
  try {
    const addresses = await lookupAll(host, { all: true })
    if (addresses.length === 0) return refuse('no DNS records')
    // One address that isn't public is enough to refuse the host, whatever the others are.
    const other = findNotPublic(addresses)
    return other ? refuse(`${host} resolved to private address ${other}`) : { safe: true }
  } catch (error) {
    return refuse(`DNS lookup failed for ${host}: ${errorText(error)}`)
  }
}

const findNotPublic = (addresses: LookupAddress[]) =>
  addresses.map(({ address }) => address).find((address) => !isPublicIpAddress(address))

/** Looks the host up anew for the connection: its answer may have changed since it was checked. */
const safePublicLookup: LookupFunction = (host, options, done) => {
  // Asks for all addresses even if the caller wants one, so that each is checked, then answers in
  // the form the caller asked for.
  lookup(host, { ...options, all: true }, (error, addresses) => {
    if (error) return done(error, [])
    const other = findNotPublic(addresses)
    if (other) return done(new Error(`${host} resolved to private address ${other}`), [])
    if (options.all) done(null, addresses)
    else done(null, addresses[0]!.address, addresses[0]!.family)
  })
}

export interface DownloadedMedia {
  content: Buffer
  fileName?: string
}

export function guardedHttpsDownload(url: string, resolveHost = safePublicLookup): Promise<DownloadedMedia> {
  return new Promise((resolve, reject) => {
    // A connection of its own: a kept one may have been opened without this lookup.
    const request = get(url, { agent: false, lookup: resolveHost, timeout: INACTIVITY_MS })
    const timer = setTimeout(() => fail('media download absolute timeout'), LONGEST_DOWNLOAD_MS).unref()
    // Rejects before destroying, so the caller gets this reason. An error raised by the destroying
    // may come back here, but a second reject changes nothing.
    const end = (error: Error) => {
      clearTimeout(timer)
      reject(error)
      request.destroy()
    }
    const fail = (text: string) => end(new Error(text))
    request.on('error', end)
    // Node only reports the timeout; the request has to be ended by hand.
    request.on('timeout', () => fail('media download timed out'))
    request.on('response', (response) => {
      response.on('error', end)
      const { statusCode: status = 0, headers } = response
      // Not followed, since the new address hasn't been through the URL check.
      if (status >= 300 && status < 400) return fail('redirected media URL')
      if (status < 200 || status > 299) return fail(`media download failed: HTTP ${status}`)
      // Without the header this is NaN, which is not greater than anything, so the count of
      // received bytes below has to decide.
      const length = Number(headers['content-length'])
      if (length > MAX_MEDIA_BYTES) return fail(`oversized attachment (${length} bytes)`)
      const pieces: Buffer[] = []
      let size = 0
      response.on('data', (piece: Buffer) => {
        size += piece.length
        if (size > MAX_MEDIA_BYTES) return fail('oversized attachment')
        pieces.push(piece)
      })
      response.on('end', () => {
        if (size === 0) return fail('empty media response')
        clearTimeout(timer)
        const fileName = parseContentDispositionFileName(headers)
        resolve({ content: Buffer.concat(pieces), ...(fileName && { fileName }) })
      })
    })
  })
}

/**
 * Prefers the encoded form: %E6%8A%A5.pdf gives 报.pdf. If the escapes can't be decoded, the raw
 * text is used.
 */
function parseContentDispositionFileName(headers: IncomingHttpHeaders): string | undefined {
  const header = headers['content-disposition'] ?? ''
  const encoded = /filename\*=UTF-8''([^;\s]+)/i.exec(header)?.[1]
  if (!encoded) return /filename="?([^";]+)/i.exec(header)?.[1]
  try {
    return decodeURIComponent(encoded)
  } catch {
    return encoded
  }
}
