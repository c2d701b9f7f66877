/** As much of a host's name as a list has room for. */
export function shortHost(host: string): string {
  return host.split('.')[0]!.slice(0, 20)
}
