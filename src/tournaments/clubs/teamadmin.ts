/** Clubs for those who run them. */
export { baseTeamOptions, checkMaxLimit, renameCurrency } from './admin/editors'
export { teamRakeAdmin } from './admin/income'
export { teamInvite, teamMembers } from './admin/members'
export { teamSettings } from './admin/settings'
export { teamAdmin, teamAdmin as admin } from './admin/window'

/**
 * Gives the lazily loaded module its type under the name it is loaded by, without importing its
 * code at startup.
 */
declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/teamadmin': typeof import('./teamadmin')
  }
}
