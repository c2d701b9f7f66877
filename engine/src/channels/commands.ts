/** Runs one of the commands about chat channels; false when there is no such command. */
export async function runChannelCommand(command: 'channel' | 'serve', args: string[]): Promise<boolean> {
  const words = [command, ...args].join(' ')
  if (words === 'serve' || words === 'channel start') throw new Error('No chat channel can be started yet.')
  return false
}
