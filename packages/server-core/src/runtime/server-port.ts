/** `name` tells in the error which setting is wrong. */
export function parseServerPort(
  name: string,
  value: number | string | undefined,
  defaultPort: number,
): number {
  const raw = value ?? defaultPort
  const invalid = (shown: string) =>
    new Error(`Invalid ${name}: expected an integer port between 0 and 65535, got ${shown}`)
  // Number() would turn an empty string into 0 and accept '0x50' or '1e3', so text must be digits
  // alone; spaces around them pass, and ' 8080 ' gives 8080.
  if (typeof raw === 'string' && !/^\d+$/.test(raw.trim())) throw invalid(JSON.stringify(raw))
  const port = Number(raw)
  if (!Number.isInteger(port) || port < 0 || port > 65535) throw invalid(String(raw))
  return port
}
