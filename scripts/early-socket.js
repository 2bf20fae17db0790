// Runs while the start page is parsed. It never reads, answers or closes the socket.
!(() => {
  const early = { url: ADDRESS, sub: 'simpleplay', at: Date.now(), buf: [] }
  window.__gateEarly = early
  try {
    const ws = new WebSocket(early.url, early.sub)
    early.ws = ws
    ws.onopen = () => {
      early.openAt = Date.now()
    }
    ws.onmessage = event => {
      early.buf.push(event.data)
    }
    ws.onerror = ws.onclose = () => {
      early.dead = true
    }
  } catch {}
})()
