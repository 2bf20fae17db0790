import { Host, platformEngines } from './host'

const { port1, port2 } = new MessageChannel()
const breaths: (() => void)[] = []
port1.onmessage = () => breaths.shift()?.()
/** Unlike a timer, a message to ourselves comes right after the page's messages. */
const breathe = () =>
  new Promise<void>(resolve => {
    breaths.push(resolve)
    port2.postMessage(undefined)
  })

const host = new Host({
  ...platformEngines,
  now: () => performance.now(),
  random: Math.random,
  post: message => self.postMessage(message),
  log: text => console.log(text),
  breathe,
})

self.onmessage = ({ data }) => host.receive(data)
