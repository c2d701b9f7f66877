/** The page on which the user signs in. Some addresses come from foreign servers, and the system will open them. */
export function buildAuthorizationUrl(
  endpoint: string,
  parameters: Record<string, string | undefined>,
): string {
  const url = new URL(endpoint)
  if (!/^https?:$/.test(url.protocol))
    throw new Error('The sign-in page is neither an http nor an https address')
  for (const [name, value] of Object.entries(parameters)) {
    if (value !== undefined) url.searchParams.set(name, value)
  }
  return url.href
}
