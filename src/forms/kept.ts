import { valueText } from './model'

/**
 * The values of a form's fields, with what it was given in place of what nobody has touched: a field may show a value
 * in other words than it came in, and for some there is no field.
 */
export function keepUntouched<V>(
  now: Readonly<Record<string, V>>,
  opened: Readonly<Record<string, unknown>>,
  given: Readonly<Record<string, V>>,
): Record<string, V> {
  return { ...now, ...Object.fromEntries(Object.entries(given).filter(([name]) => isUntouched(name, now, opened))) }
}

export const isUntouched = (
  name: string,
  now: Readonly<Record<string, unknown>>,
  opened: Readonly<Record<string, unknown>>,
): boolean => valueText(now[name]) === valueText(opened[name])
