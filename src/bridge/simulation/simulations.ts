import { localizePlain } from '../../lang/phrases'
import { cssInject } from '../../runtime/styles'
import { ConditionsDialog, type DialogOptions } from './dialog'
import { type Conditions, readParams, SIDES } from './record'

let current: ConditionsDialog | undefined

/** Opens the dialog. Conditions for dealing come back when the user confirms them; everything else gives null. */
export async function setupDistribution(
  params?: object | string,
  options: DialogOptions = {},
): Promise<Conditions | null> {
  await Promise.all(['deal', 'simulation'].map(cssInject))
  current?.giveWay()
  current = new ConditionsDialog(readParams(params), options)
  return current.show()
}

/** Opens a simulation, from a table's hand or from a shared link. */
export async function initCalculate(given?: object | string): Promise<void> {
  const params = readParams(given)
  const hasSide = Object.keys(params).some(key => SIDES.some(side => key.split('.')[0] === side))
  const defaults = { calculate: 'chance', ...(!hasSide && { s: '-' }) }
  await setupDistribution({ ...defaults, ...params, desc: localizePlain('{Sim_title}') }, { simulation: true })
}
