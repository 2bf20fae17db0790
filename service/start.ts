import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Service, type ServiceOptions } from './service'

export interface RunningService {
  /** `http://127.0.0.1:<port>`; the API is its folder `/_api`. */
  address: string
  /** The websocket address of the gate. */
  gate: string
  service: Service
  stop(): Promise<void>
}

/** Runs the service by itself, without pages: for tests. */
export async function startService(port = 0, options: ServiceOptions = {}): Promise<RunningService> {
  const service = new Service(options)
  const server = createServer((request, response) =>
    service.answer(request, response, () => response.writeHead(404).end()),
  )
  service.attach(server)
  await new Promise<void>(ready => server.listen(port, '127.0.0.1', ready))
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    address: `http://${host}`,
    gate: `ws://${host}/_connect`,
    service,
    stop: () =>
      new Promise(done => {
        server.close(() => done())
        service.end()
        server.closeAllConnections()
      }),
  }
}
