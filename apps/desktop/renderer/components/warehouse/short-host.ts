/** As much of a host's name as a list has room for; an address of numbers is only whole of use. */
export function shortHost(host: string): string {
  return /^[\d.]+$/.test(host) ? host : host.split('.')[0]!.slice(0, 20)
}
