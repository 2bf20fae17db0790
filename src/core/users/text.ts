/** A person as the service's lists write it. */
export interface UserText {
  id: string
  name: string
  /** A picture id of 32 characters. */
  picture: string | undefined
  robot: boolean
  official: string | undefined
  region: string | undefined
}

const NOBODY = ['', '-', '?', '*']
const PICTURE_LENGTH = 32

/** Reads "[17:Anna:<picture id>:Ivanova Anna:lt]"; a robot's fourth field is "r". Null for an empty seat. */
export function readUserText(text: string): UserText | null {
  const inside = /^\[(.*)\]/s.exec(text)?.[1] ?? text
  const [first = '', name = '', picture = '', flag = '', region = ''] = inside.split(':')
  const id = first.replace('.', '_')
  if (NOBODY.includes(id)) return null
  return {
    id,
    name,
    picture: picture.length === PICTURE_LENGTH ? picture : undefined,
    robot: flag === 'r',
    official: flag && flag !== 'r' ? flag : undefined,
    region: region.length === 2 ? region : undefined,
  }
}

/** "ivanova anna" gives "I. Anna"; one word gives nothing. */
export function officialForm(fullName: string): string | undefined {
  const [first = '', second] = fullName.split(/\s+/)
  if (!second) return undefined
  const initial = initialOf(second)
  return `${initialOf(first)}. ${initial}${second.slice([...second][0]?.length)}`
}

export const initialOf = (word: string): string => [...word][0]?.toUpperCase() ?? ''
