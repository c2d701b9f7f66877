// The program that holds the connection to WhatsApp for one workspace. The app starts it and speaks to it over the
// standard streams.
import {
  createFrameReader,
  encodeMessage,
  type WhatsAppWorkerCommand,
  type WhatsAppWorkerEvent,
} from '@lumet/messaging-gateway/whatsapp/worker-protocol'
import { EnvHttpProxyAgent, setGlobalDispatcher } from 'undici'
import { WhatsAppAccount } from './whatsapp-account'

// The library's parts write to the console, keys among other things, and the output belongs to the protocol.
for (const name of ['log', 'info', 'warn', 'error', 'debug'] as const) console[name] = () => {}
// The login is for this user's eyes only.
process.umask(0o077)
// What the library fetches takes the way that its socket takes.
setGlobalDispatcher(new EnvHttpProxyAgent())

const report = (event: WhatsAppWorkerEvent): void => void process.stdout.write(encodeMessage(event))
const reportError = (error: unknown): void =>
  report({ type: 'error', message: error instanceof Error ? error.message : String(error) })
process.on('unhandledRejection', reportError)
// The app has gone.
process.stdout.on('error', () => process.exit(0))

let account: WhatsAppAccount | undefined

async function end(): Promise<void> {
  await account?.close()
  process.exit(0)
}

async function obey(command: WhatsAppWorkerCommand): Promise<void> {
  switch (command.type) {
    case 'start':
      account ??= new WhatsAppAccount(command, report)
      return account.connect()
    case 'send_text':
    case 'send_file': {
      const { id } = command
      try {
        if (!account) throw new Error('WhatsApp is not started')
        report({ type: 'send_result', id, ok: true, messageId: await account.send(command) })
      } catch (error) {
        const text = error instanceof Error ? error.message : String(error)
        report({ type: 'send_result', id, ok: false, error: text })
      }
      return
    }
    case 'taken':
      return account?.forget(command.messageId)
    case 'submit_pairing_phone':
      return account?.requestPairingCode(command.phoneNumber)
    case 'shutdown':
      return end()
  }
}

const read = createFrameReader<WhatsAppWorkerCommand>((command) => void obey(command).catch(reportError))
process.stdin
  .setEncoding('utf8')
  .on('data', read)
  .on('end', () => void end())
report({ type: 'ready' })
