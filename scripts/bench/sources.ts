/*
 * Measures two costs of a source that is reached through the app: the time of a tool call that
 * passes `McpPoolServer` and `McpClientPool` on its way, and the peak of memory while an API tool
 * takes in a download of 100 MiB. The parts run one after the other, so the calls don't blur the
 * memory figure. Each starts a local server of its own and stops it in `finally`; they share just
 * the temporary folder.
 */
import { createRequire } from 'node:module'
import { spawn } from 'node:child_process'
import { createServer } from 'node:http'
import { mkdtempSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { McpClientPool } from '@lumet/shared/mcp/mcp-client-pool'
import { McpPoolServer } from '@lumet/shared/mcp/mcp-pool-server'
import { createApiTool } from '@lumet/shared/sources/rest/api-tool'
import { findFreePort } from '../../tests/free-port'
import { compare } from '../compare-times'

const ANSWER_SIZE = 100 * 1024 * 1024

/** What it costs that a source's tools reach the agent through the app. */
export async function bench() {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-sources-'))
  try {
    return [await benchCalls(home), await benchLargeAnswer(home)]
  } finally {
    rmSync(home, { recursive: true, force: true })
  }
}

async function benchCalls(home: string) {
  const port = await findFreePort()
  // Resolved as if required from the working directory's `package.json`, so the bench has to be
  // started where this package can be found.
  const program = createRequire(join(process.cwd(), 'package.json')).resolve(
    '@modelcontextprotocol/server-everything/dist/index.js',
  )
  const env = { ...process.env, PORT: String(port) }
  const server = spawn(process.execPath, [program, 'streamableHttp'], { env, stdio: 'ignore' })
  const url = `http://127.0.0.1:${port}/mcp`
  const pool = new McpClientPool({ workspaceRootPath: home, sessionPath: home })
  const poolServer = new McpPoolServer([pool])
  const connect = async (address: string) => {
    const client = new Client({ name: 'bench', version: '1' })
    await client.connect(new StreamableHTTPClientTransport(new URL(address)))
    return client
  }
  try {
    // The program's output is ignored, so its readiness shows only in an answer to a request,
    // tried every 50 ms. An error status ends the wait too, because `fetch` rejects when the
    // connection fails and not on a status.
    while (!(await fetch(url).catch(() => undefined))) await new Promise((resolve) => setTimeout(resolve, 50))
    // Needs the running server. The key `demo` returns as the prefix in `demo__echo`, while the
    // direct client calls the same tool by its plain name.
    await pool.sync({ demo: { type: 'http', url } })
    const [direct, pooled] = [await connect(url), await connect(await poolServer.start())]
    const args = { message: 'x'.repeat(1024) }
    const ratio = await compare(
      () => pooled.callTool({ name: 'demo__echo', arguments: args }),
      () => direct.callTool({ name: 'echo', arguments: args }),
      25,
      50,
    )
    await Promise.all([direct.close(), pooled.close()])
    return { name: 'Call of a source through the app, beside a direct one', ratio, limit: 2.5 }
  } finally {
    await pool.disconnectAll()
    await poolServer.stop()
    server.kill()
  }
}

/** The memory that a download takes at its highest, beside the download itself. */
async function benchLargeAnswer(home: string) {
  const chunk = Buffer.alloc(1024 * 1024)
  const api = createServer((_request, response) => {
    let left = ANSWER_SIZE / chunk.length
    const write = () => {
      // `write` returns false when the buffer is full; the loop then stops, and `drain` resumes it
      // with the chunks still left. This server shares the measured process, so buffering all 100
      // chunks at once would add its own memory to the result.
      while (left-- > 0) if (!response.write(chunk)) return response.once('drain', write)
      return response.end()
    }
    write()
  })
  await new Promise<void>((resolve) => api.listen(0, '127.0.0.1', resolve))
  const baseUrl = `http://127.0.0.1:${(api.address() as AddressInfo).port}`
  const tool = createApiTool({ name: 'files', baseUrl, documentation: '' }, '', { sessionPath: home })
  const before = process.memoryUsage().rss
  let highest = before
  // The peak may fall in the middle of the download, so memory is read every 5 ms. The timer can't
  // fire while other code holds the thread, which is why one more reading follows the call.
  const timer = setInterval(() => (highest = Math.max(highest, process.memoryUsage().rss)), 5)
  try {
    const result = await tool.handler({ path: '/', method: 'GET' })
    // An answer that was cut short or refused would need little memory and look like a good
    // result, so the tool's report has to name the full size.
    if (!JSON.stringify(result).includes('100.0 MB')) throw new Error(JSON.stringify(result).slice(0, 500))
    highest = Math.max(highest, process.memoryUsage().rss)
    // The level before the call is taken off: a rise from 100 MiB to 300 MiB gives 200 / 100 = 2.
    return {
      name: 'Memory for a binary answer of 100 MiB, beside its size',
      ratio: (highest - before) / ANSWER_SIZE,
      limit: 3,
    }
  } finally {
    clearInterval(timer)
    api.close()
  }
}
