import { once } from 'node:events'
import { createServer } from 'node:net'
import { errorText } from '@lumet/core/error-text'

/** Why no server can listen there now; nothing when one can. */
export async function findListenProblem(port: number, host: string): Promise<string | undefined> {
  const server = createServer().listen(port, host)
  try {
    await once(server, 'listening')
    return undefined
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    return code === 'EADDRINUSE' ? `Another program uses port ${port}` : errorText(error)
  } finally {
    server.close()
  }
}
