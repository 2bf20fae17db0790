import type { Server } from 'node:http'
import type { Logger, Plugin } from 'vite'
import { Service, type ServiceOptions } from './service'

/**
 * Lets the server of the pages play the game service as well, for development and for looking at the built client:
 * one port is all hosts of all domains, told apart by their names.
 */
export function localService(options: ServiceOptions = {}): Plugin {
  const serve = (
    server: { httpServer: unknown; middlewares: { use(answer: Service['answer']): void } },
    logger: Logger,
  ) => {
    if (!server.httpServer) return
    const service = new Service({ log: line => logger.warn(line, { timestamp: true }), ...options })
    service.attach(server.httpServer as Server)
    server.middlewares.use(service.answer)
  }
  return {
    name: 'local-service',
    configureServer: server => serve(server, server.config.logger),
    configurePreviewServer: server => serve(server, server.config.logger),
  }
}
