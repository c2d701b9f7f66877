/*
 * Relays TCP between a window and its server through a free local port, so that the connection can
 * be disturbed without touching either end. Each accepted socket gets one of its own to the
 * server, with a pass for each direction. The troubles change flags that all pairs share, wait,
 * and set them back; two at once would end each other early.
 */
import { once } from 'node:events'
import { connect, createServer, type AddressInfo, type Socket } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Random } from '../random'

/** A line between a window and its server. */
export interface Line {
  port: number
  /** Something goes wrong with it for a while. Says what. */
  trouble: (random: Random) => Promise<void>
  close: () => void
}

export async function openLine(
  serverPort: number,
  setForgotten: (is: boolean) => void,
  usualDelay = 0,
): Promise<Line> {
  const sockets = new Set<Socket>()
  let isDown = false
  let isFrozen = false
  let delay = usualDelay
  const cut = () => sockets.forEach((socket) => socket.destroy())
  const pass = (from: Socket, to: Socket, isSlow: boolean) => {
    // Each chunk waits for the one before it, so random delays can't change the order of the
    // bytes.
    let last = Promise.resolve()
    const send = async (data: Buffer) => {
      if (isSlow && delay) await sleep(Math.random() * delay)
      // Also ends when the receiver is gone, so that a chunk doesn't wait for nothing.
      while (isFrozen && !to.destroyed) await sleep(20)
      if (!to.destroyed) to.write(data)
    }
    from.on('data', (data: Buffer) => {
      last = last.then(() => send(data))
    })
    from.on('error', () => to.destroy())
    // When one end closes, the other is taken down too, so both sides notice a cut.
    from.on('close', () => {
      to.destroy()
      sockets.delete(from)
    })
    sockets.add(from)
  }
  const server = createServer((near) => {
    if (isDown) return void near.destroy()
    const far = connect(serverPort, '127.0.0.1')
    pass(near, far, false)
    pass(far, near, true)
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')

  const stayDown = async (ms: number) => {
    isDown = true
    cut()
    await sleep(ms)
    isDown = false
  }
  const troubles = {
    cut: async () => cut(),
    down: (random: Random) => stayDown(random.between(100, 4000)),
    forgotten: async (random: Random) => {
      // Set before the cut, so that the first handshake afterwards is already affected.
      setForgotten(true)
      await stayDown(random.between(500, 6000))
      // The window comes back within two seconds.
      await sleep(2000)
      setForgotten(false)
    },
    slow: async (random: Random) => {
      delay = 600
      await sleep(random.between(1000, 5000))
      delay = usualDelay
    },
    frozen: async (random: Random) => {
      isFrozen = true
      await sleep(random.between(500, 5000))
      isFrozen = false
    },
  }
  return {
    port: (server.address() as AddressInfo).port,
    trouble: async (random) => {
      const name = random.pick(['cut', 'cut', 'down', 'forgotten', 'slow', 'frozen'] as const)
      await troubles[name](random)
    },
    close: () => {
      server.close()
      // Closing the server only stops new connections; the open ones have to be cut.
      cut()
    },
  }
}
