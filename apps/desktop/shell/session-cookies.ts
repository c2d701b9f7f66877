import { waitAtMost } from '@lumet/core/time-limit'
import type { DebuggerPipe } from './debugger-pipe'

interface Cookie {
  domain: string
  path: string
  secure: boolean
  /** It ends with the browser. */
  session: boolean
  expires?: number
}

const LIMIT_MS = 1000

/** Those that a browser forgets when it ends. */
export async function readSessionCookies(pipe: DebuggerPipe): Promise<object[]> {
  const reading = pipe.send<{ cookies: Cookie[] }>('Storage.getCookies').catch(() => undefined)
  const answer = await waitAtMost(reading, LIMIT_MS)
  return (answer?.cookies ?? [])
    .filter(({ session }) => session)
    .map(({ domain, expires: _never, ...cookie }) => {
      // One without the dot is for its own host alone, which only an address says.
      if (domain.startsWith('.')) return { ...cookie, domain }
      return { ...cookie, url: `${cookie.secure ? 'https' : 'http'}://${domain}${cookie.path}` }
    })
}

export async function restoreCookies(pipe: DebuggerPipe, cookies: object[]): Promise<void> {
  // One at a time: a cookie that the browser doesn't take would keep out the others.
  const setting = cookies.map((cookie) => pipe.send('Storage.setCookies', { cookies: [cookie] }))
  await Promise.allSettled(setting)
}
