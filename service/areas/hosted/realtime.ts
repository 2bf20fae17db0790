/*
 * Sends row changes to WebSocket clients that have joined a topic. `take` opens the socket, `hear`
 * records or drops its listeners and confirms each message, and `tell` writes a changed row to the
 * listeners of that table. All three meet in the `listeners` list, which also loses a socket's
 * entries when it closes.
 */
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import { listOf, recordOf } from '../../../src/gate/read'

interface Listener {
  socket: WebSocket
  topic: string
  join: unknown
  table: unknown
}

/** Tells of changed rows. A message is [number of the join, number of the message, topic, event, payload]. */
export class Realtime {
  private readonly server = new WebSocketServer({ noServer: true })
  private listeners: Listener[] = []

  take(request: IncomingMessage, stream: Duplex, head: Buffer): void {
    this.server.handleUpgrade(request, stream, head, socket => {
      socket.on('message', text => {
        try {
          // A text that is not JSON throws here and closes this socket alone.
          this.hear(socket, listOf(JSON.parse(String(text))))
        } catch {
          socket.close(1003)
        }
      })
      socket.on('error', () => socket.terminate())
      socket.on('close', () => (this.listeners = this.listeners.filter(each => each.socket !== socket)))
    })
  }

  tell(table: string, type: 'INSERT' | 'UPDATE' | 'DELETE', row: object): void {
    const columns = Object.keys(row).map(name => ({ name, type: 'text' }))
    const data = {
      schema: 'public',
      table,
      type,
      columns,
      errors: null,
      [type === 'DELETE' ? 'old_record' : 'record']: row,
    }
    for (const { socket, topic, join } of this.listeners.filter(each => each.table === table)) {
      // The number of the join is sent back with each change, and `ids` names the id 1 that `hear`
      // gave to the wishes in its reply.
      socket.send(JSON.stringify([join, null, topic, 'postgres_changes', { ids: [1], data }]))
    }
  }

  end(): void {
    // Terminating a socket fires its `close` handler, which removes its listeners.
    for (const socket of this.server.clients) socket.terminate()
  }

  private hear(socket: WebSocket, [join, number, topic, event, payload]: readonly unknown[]): void {
    const wishes = listOf(recordOf(recordOf(payload).config).postgres_changes).map(recordOf)
    // The first wish decides the table. A join without wishes stores undefined and so hears of no
    // changes.
    if (event === 'phx_join') this.listeners.push({ socket, topic: String(topic), join, table: wishes[0]?.table })
    if (event === 'phx_leave')
      this.listeners = this.listeners.filter(each => each.socket !== socket || each.topic !== topic)
    // Other events are confirmed as well; without wishes the list is simply empty.
    const response = { postgres_changes: wishes.map(wish => ({ ...wish, id: 1 })) }
    socket.send(JSON.stringify([join, number, topic, 'phx_reply', { status: 'ok', response }]))
  }
}
