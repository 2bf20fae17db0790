// Runs while the start page is parsed: what the page itself names would otherwise be asked for only once.
!(() => {
  const PATIENCE = 3e4
  const TRIES = 3
  // A reload into a dead line would end on the browser's own page, from which nothing leads back.
  const startAgain = (mayGo, pause = 1e3) => {
    const later = () => setTimeout(startAgain, pause, mayGo, Math.min(pause * 2, 6e4))
    fetch(location.href, { cache: 'reload', headers: { Accept: 'text/html' } }).then(
      answer => (answer.ok && mayGo() ? location.reload() : later()),
      later,
    )
  }
  window.__startAgain = startAgain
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
  const scriptLost = () => {
    try {
      const tries = Number(sessionStorage.startTries || 0) + 1
      sessionStorage.startTries = tries
      if (tries <= TRIES) return startAgain(() => true)
      sessionStorage.removeItem('startTries')
    } catch {}
    offer()
  }
  const follow = (type, hear) => document.addEventListener(type, ({ target }) => hear(target), true)
  follow('error', target => {
    if (target.type === 'module') scriptLost()
    else if (target.rel === 'stylesheet') target.dataset.lost = ''
  })
  follow('load', ({ type }) => {
    if (type === 'module') {
      try {
        sessionStorage.removeItem('startTries')
      } catch {}
    }
  })
  setTimeout(offer, PATIENCE)
})()
