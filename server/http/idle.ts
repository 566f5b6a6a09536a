import type { Server } from 'node:http'
import type { Socket } from 'node:net'

/** Some dozens of browsers keep so many open between their requests; each takes one of the files that can be open. */
const mostIdle = 500

/**
 * Connections on which nothing is asked give way to new ones: first those on which nothing was ever asked, and of these
 * the one that has been silent for the longest time.
 */
export function limitIdle(server: Server): void {
  const most = Math.min(mostIdle, openFiles() / 2)
  const [silent, known] = [new Map<string, Socket>(), new Map<string, Socket>()]
  // An encrypted connection has two sockets with the same address.
  const nameOf = ({ remoteAddress, remotePort }: Socket) => `${remoteAddress} ${remotePort}`
  const add = (group: Map<string, Socket>, name: string, socket: Socket) => {
    if (socket.destroyed) return
    group.set(name, socket)
    if (silent.size + known.size <= most) return
    const from = silent.size ? silent : known
    for (const [first, oldest] of from) {
      from.delete(first)
      return void oldest.destroy()
    }
  }
  const remove = (name: string) => silent.delete(name) || known.delete(name)
  server.on('connection', (socket: Socket) => {
    const name = nameOf(socket)
    add(silent, name, socket)
    socket.on('close', () => remove(name))
  })
  server.on('request', ({ socket }, response) => {
    const name = nameOf(socket)
    remove(name)
    response.on('close', () => add(known, name, socket))
  })
  server.on('upgrade', ({ socket }) => remove(nameOf(socket)))
}

/** How many files and connections the system lets this process have open. */
function openFiles(): number {
  const { userLimits } = process.report.getReport() as { userLimits?: { open_files: { soft: number | string } } }
  return Number(userLimits?.open_files.soft) || Number.POSITIVE_INFINITY
}
