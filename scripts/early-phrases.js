// Runs while the start page is parsed: the reader's phrases load beside the code, which takes them from here.
!(() => {
  const early = {}
  window.__phrasesEarly = early
  const get = address =>
    (early[address] = fetch(address).then(
      answer => (answer.ok ? answer.text() : ''),
      () => '',
    ))
  try {
    const folder = `${location.protocol}//s.${location.host.replace(/^(www\d*|test)\./, '')}/halvex/i18n/ludrano`
    const codes = [localStorage.language, ...navigator.languages].map(tag => tag?.slice(0, 2))
    const manifest = get(`${folder}/manifest.json?t=${Math.floor(Date.now() / 6e4)}`)
    if (localStorage.phraseskept) return
    manifest
      .then(text => {
        const { ui } = JSON.parse(text)
        const code = codes.find(each => each === 'ru' || ui[each])
        const hash = ui[code]
        if (hash) get(`${folder}/ui.${code}.${hash}.json`)
      })
      .catch(() => {})
  } catch {}
})()
