/** All of an address that has no host. */
export function getAddressHost(url: string): string {
  return (URL.canParse(url) && new URL(url).host) || url
}
