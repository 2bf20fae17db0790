import { bridge } from '../base/phone-app'

/** An Apple phone or tablet; tablets may call themselves a Macintosh. */
export function isAppleTouch(): boolean {
  if (bridge()?.platform === 'ios') return true
  const agent = navigator.userAgent
  return /iPhone|iPad|iPod/.test(agent) || (agent.includes('Macintosh') && navigator.maxTouchPoints > 1)
}
