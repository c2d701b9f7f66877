/** What the client needs of a WebSocket: the browser's own and Node's libraries all have it. */
export interface ClientSocket {
  readonly readyState: number
  send(text: string): void
  close(): void
  /* eslint-disable @typescript-eslint/no-explicit-any -- each implementation has event types of its own */
  onopen: ((event: any) => void) | null
  onmessage: ((event: any) => void) | null
  onclose: ((event: any) => void) | null
  onerror: ((event: any) => void) | null
  /* eslint-enable */
}

export type ClientSocketConstructor = new (url: string) => ClientSocket

export const SOCKET_OPEN = 1
