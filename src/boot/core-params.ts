/*
 * Installs an edition's parameters, then sets what is derived from them: the project name, the
 * domain, the background and the hosted service. The class for larger windows may come later,
 * since its test is awaited and the caller does not wait.
 */
import { env } from '../base/env'
import { type CoreParams, installCoreParams } from '../base/params'
import { isTestAudience } from '../base/test-audience'
import { startHosted } from '../editions/start'
import { kobrSettings } from '../runtime/settings'
import { startDomain } from './start-domain'

/** Installs the edition's parameters and what follows from them. */
export function setCoreParams(params: CoreParams): void {
  installCoreParams(params)
  // 'ludr' becomes 'Ludr'.
  env.projectID = params.id.charAt(0).toUpperCase() + params.id.slice(1)
  if (!env.EXTERNALDOMAIN) startDomain(params.domain)
  const { attrs } = kobrSettings
  // Replaces a missing or 'felt' background; another choice stays.
  if (params.id === 'ludr' && (!attrs.bg || attrs.bg === 'felt')) attrs.bg = 'canva'
  if (params.supa) startHosted()
  void applyBigWindowMode()
}

/** Half of the audience sees the larger windows. */
async function applyBigWindowMode(): Promise<void> {
  if (await isTestAudience(50)) document.documentElement.classList.add('bigwin2')
}
