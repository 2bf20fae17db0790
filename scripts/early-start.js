// Runs while the start page is parsed: what the page itself names would otherwise be asked for only once.
!(() => {
  const PATIENCE = 3e4
  const RELOADS = 3
  // Does it as soon as the server answers, and again later when it was refused.
  const whenThere = (act, pause = 500) => {
    const later = () => setTimeout(whenThere, pause, act, Math.min(pause * 2, 6e4))
    fetch(location.href, { cache: 'reload', headers: { Accept: 'text/html' } }).then(
      ({ ok }) => (ok && act()) || later(),
      later,
    )
  }
  // A reload into a dead line would end on the browser's own page, from which nothing leads back.
  const startAgain = mayGo =>
    whenThere(() => {
      const isFree = mayGo()
      if (isFree) location.reload()
      return isFree
    })
  const offer = () => {
    const opening = document.getElementById('opening')
    if (!opening || opening.querySelector('button') || document.querySelector('[data-swipetop]')) return
    const words = WORDS
    const codes = navigator.languages.map(tag => tag.slice(0, 2))
    const button = document.createElement('button')
    button.textContent = words[codes.find(code => words[code])] || words.en
    button.onclick = () => location.reload()
    opening.append(button)
  }
  const scriptLost = script => {
    // It went with its build: the server is there, and has another start page by now.
    const isGone = performance.getEntriesByName(script.src)[0]?.responseStatus === 404
    if (!isGone && !script.src.includes('?')) {
      const again = document.createElement('script')
      again.type = 'module'
      // The browser does not ask twice for the same script on one page.
      again.src = `${script.src}?r=1`
      return whenThere(() => script.replaceWith(again) ?? true)
    }
    try {
      const reloads = Number(sessionStorage.startReloads || 0) + 1
      sessionStorage.startReloads = reloads
      if (reloads === 1 && isGone) return location.reload()
      if (reloads <= RELOADS) return startAgain(() => true)
      sessionStorage.removeItem('startReloads')
    } catch {}
    offer()
  }
  const follow = (type, hear) => document.addEventListener(type, ({ target }) => hear(target), true)
  follow('error', target => {
    if (target.type === 'module') scriptLost(target)
    else if (target.rel === 'stylesheet') target.dataset.lost = ''
  })
  follow('load', ({ type }) => {
    try {
      if (type === 'module') sessionStorage.removeItem('startReloads')
    } catch {}
  })
  window.__startAgain = startAgain
  setTimeout(offer, PATIENCE)
})()
