import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type * as ChannelCommands from './channels/commands'
import { runAcp } from './run-acp'

const USAGE = `Usage:
  cli.js --acp [--channel=desktop] [--model <id>]
  cli.js channel start
  cli.js channel pairing approve <channel> <code>
  cli.js channel configure-weixin
  cli.js serve`

/** The chat platforms' libraries are large, and most engines never need them. */
function loadChannelCommands() {
  const file = join(dirname(process.argv[1] ?? ''), 'channels', 'commands.mjs')
  return import(pathToFileURL(file).href) as Promise<typeof ChannelCommands>
}

async function main(options: string[]) {
  if (options.includes('--acp')) {
    const modelId = options.includes('--model') ? options[options.indexOf('--model') + 1] : undefined
    return runAcp({ isDesktop: options.includes('--channel=desktop'), modelId })
  }
  const [command, ...rest] = options
  if (command === 'channel' || command === 'serve') {
    const { runChannelCommand } = await loadChannelCommands()
    if (await runChannelCommand(command, rest)) return
  }
  console.error(USAGE)
  process.exitCode = 2
}

// Else the folder in which an editor starts it would count as the home, and its settings as the user's own.
if (process.env.HOME === '') delete process.env.HOME

// One session's stray failure must not take the others down.
process.on('unhandledRejection', (reason) => console.error('Unhandled failure:', reason))

main(process.argv.slice(2)).catch((error: Error) => {
  console.error(error.message)
  process.exitCode = 1
})
