/** A server took a look at the token and said no. A server that did not answer, or was busy, said nothing. */
export class TokenRefusedError extends Error {
  override name = 'TokenRefusedError'
}

/** The error for an answer with a failure status. */
export function errorOfStatus(status: number, text: string): Error {
  const isRefusal = status >= 400 && status < 500 && status !== 408 && status !== 429
  return isRefusal ? new TokenRefusedError(text) : new Error(text)
}
