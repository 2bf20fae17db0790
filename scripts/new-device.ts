// The files that one worker runs share the browser's storage: each starts as on a new device.
localStorage.clear()
sessionStorage.clear()
