/**
 * Draws the portrait that belongs to a face id: 32 hexadecimal digits, of which each pair picks one trait.
 * An odd first digit gives a man. The drawing fills a square of 96 by 96.
 */
export function drawFace(id: string): string {
  // Reads the two digits at this place as a number and wraps it round the list: `0f` is 15, which
  // among six skins picks index 3. The same id gives the same face only while the lists keep their
  // length and order, so adding or moving an entry redraws existing portraits. The lists stand
  // further down, which works because they are read when a face is drawn, after the module has
  // loaded.
  const trait = <T>(place: number, list: readonly T[]): T =>
    list[Number.parseInt(id.slice(place * 2, place * 2 + 2), 16) % list.length]!
  // Decides which cuts are drawn from, whether pair 7 picks a beard or earrings, and how many
  // mouths there are to choose from.
  const isMan = Number.parseInt(id[0]!, 16) % 2 === 1
  // An id of fewer than three digits fails here, as there is no pair to pick a skin with.
  const [skin, shade] = trait(1, SKINS)
  // Compared by its text, so a change of this colour in `SKINS` has to be made here too.
  const isDark = skin === '#a56f4a'
  const [ground, glow] = trait(2, GROUNDS)
  const cloth = trait(3, CLOTHS)
  // The shorter list also shifts the choice: pair `06` picks index 6 of nine colours, but index 2
  // of four.
  const hair = trait(4, isDark ? HAIRS.slice(0, 4) : HAIRS)
  const cut = trait(5, isMan ? MEN : WOMEN)
  // Grey hair gets darker brows than its own colour. This text, too, must match the entry in
  // `HAIRS`.
  const isGrey = hair === '#d5d3d0'
  // SVG paints later shapes over earlier ones, so the order is the depth: back hair, clothes,
  // collar, neck, ears and head, then the features, with front hair and glasses on top. Moving a
  // line changes what hides what.
  return [
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96">',
    `<path fill="${ground}" d="M0 0h96v96H0z"/><circle cx="48" cy="40" r="35" fill="${glow}"/>`,
    `<g fill="${hair}">${cut.behind ?? ''}</g>`,
    `<path fill="${cloth}" d="M8 96c1-19 12-25 28-27h24c16 2 27 8 28 27z"/>`,
    trait(6, COLLARS),
    `<path fill="${shade}" d="M40 56h16v13c0 5-3 9-8 9s-8-4-8-9z"/>`,
    `<g fill="${skin}"><circle cx="29.500" cy="45" r="4.500"/><circle cx="66.500" cy="45" r="4.500"/>`,
    '<path d="M30 38c0-13 7-20 18-20s18 7 18 20v7c0 12-8 21-18 21s-18-9-18-21z"/></g>',
    `<g fill="#e8756a" opacity=".22"><circle cx="36.500" cy="51" r="4"/><circle cx="59.500" cy="51" r="4"/></g>`,
    isMan ? `<g fill="${hair}">${trait(7, BEARDS)}</g>` : trait(7, EARRINGS),
    `<g fill="none" stroke="#40302c" stroke-width="1.700" stroke-linecap="round">${trait(8, EYES)}`,
    `<path stroke="${shade}" d="M48 45c1.500 3 1.500 4.500-1 5"/>${trait(9, isMan ? MOUTHS.slice(0, 3) : MOUTHS)}</g>`,
    `<g fill="none" stroke="${isGrey ? '#a9a5a1' : hair}" stroke-width="2" stroke-linecap="round">${trait(10, BROWS)}</g>`,
    `<g fill="${hair}">${cut.front}</g>`,
    trait(11, GLASSES),
    '</svg>',
  ].join('')
}

/**
 * Both parts take the hair colour from the group around them, so their shapes name no fill.
 * `behind` is painted before the clothes and the head and shows only where these leave it
 * uncovered.
 */
interface Cut {
  front: string
  behind?: string
}

/**
 * The face, and the darker tone for the neck and the line of the nose.
 */
const SKINS = [
  ['#fbdcc4', '#eec0a2'],
  ['#f6cfae', '#e4b08a'],
  ['#eebd94', '#d89e72'],
  ['#d79c6e', '#bd8052'],
  ['#a56f4a', '#8a5836'],
  ['#fce3d0', '#f0c8ad'],
] as const

/**
 * The flat background, and the lighter disc behind the head.
 */
const GROUNDS = [
  ['#cfe3dc', '#dff0ea'],
  ['#f5dcc2', '#fbead8'],
  ['#d5dcf0', '#e5eaf8'],
  ['#f2d3d3', '#f9e5e4'],
  ['#e3e0c8', '#f0eedc'],
  ['#d9d0e8', '#e9e2f4'],
  ['#c9dfe9', '#dcedf4'],
] as const

const CLOTHS = ['#2f5d50', '#b5523f', '#3c4f76', '#d39a3a', '#6b4a6e', '#4d7a8c', '#8a8f5a', '#39424e', '#c97b84']
/**
 * The first four are the choice for the darkest skin, so their place in the list matters.
 */
const HAIRS = ['#2b211e', '#4b3226', '#2f2d33', '#d5d3d0', '#7a4b2a', '#b9793a', '#dcb46a', '#a4452c', '#5d4037']

/**
 * White or black that lets the cloth shine through, so that one drawing suits all cloth colours.
 * The neck is painted afterwards and covers the middle of the upper edge.
 */
const COLLARS = [
  '<path fill="#fff" opacity=".85" d="M37 68l11 13 11-13 4 2-9 16-6-5-6 5-9-16z"/>',
  '<path fill="#fff" opacity=".25" d="M36 69c2 9 7 13 12 13s10-4 12-13l4 1c-2 12-8 17-16 17s-14-5-16-17z"/>',
  '',
  '<path fill="#000" opacity=".18" d="M35 69l13 18 13-18 5 1-18 25-18-25z"/>',
]

const WOMEN: readonly Cut[] = [
  {
    behind:
      '<path d="M25 42c0-18 9-28 23-28s23 10 23 28c0 14 2 25 5 34-8 4-16 3-20 1H40c-4 2-12 3-20-1 3-9 5-20 5-34z"/>',
    front: '<path d="M28 43c-1-18 8-28 20-28s21 10 20 28c-3-4-5-10-6-16-9 5-22 4-28 0-1 6-3 12-6 16z"/>',
  },
  {
    behind: '<path d="M24 44c0-19 9-30 24-30s24 11 24 30c0 8 0 13-2 18H26c-2-5-2-10-2-18z"/>',
    front: '<path d="M28 42c-1-17 8-27 20-27s21 10 20 27c-1-3-2-6-2-8-11 2-25 2-36 0 0 2-1 5-2 8z"/>',
  },
  {
    behind: '<circle cx="48" cy="11" r="9"/>',
    front: '<path d="M28 43c-2-18 8-28 20-28s22 10 20 28c-3-8-7-16-20-17-13 1-17 9-20 17z"/>',
  },
  {
    behind:
      '<circle cx="27" cy="34" r="11"/><circle cx="69" cy="34" r="11"/><circle cx="24" cy="49" r="10"/><circle cx="72" cy="49" r="10"/><circle cx="36" cy="20" r="12"/><circle cx="60" cy="20" r="12"/><circle cx="28" cy="61" r="8"/><circle cx="68" cy="61" r="8"/>',
    front:
      '<circle cx="36" cy="23" r="8"/><circle cx="47" cy="20" r="8"/><circle cx="59" cy="23" r="8"/><circle cx="30" cy="33" r="5"/><circle cx="66" cy="33" r="5"/>',
  },
  {
    behind: '<path d="M62 20c12 0 17 12 15 26-1 9 1 16-3 22-7-3-9-14-9-24z"/>',
    front: '<path d="M28 42c-2-17 8-27 20-27s22 10 20 27c-2-7-6-14-11-17-8 8-21 9-29 17z"/>',
  },
  {
    behind: '<path d="M24 44c0-19 9-30 24-30s24 11 24 30c1 12-1 20-5 27l-7-2V44H36v25l-7 2c-4-7-6-15-5-27z"/>',
    front: '<path d="M28 44c-2-18 7-29 20-29 14 0 22 11 20 29-3-9-8-15-13-20-6 7-18 8-27 20z"/>',
  },
]

/**
 * None has a part behind the head; the drawing puts an empty text there instead.
 */
const MEN: readonly Cut[] = [
  { front: '<path d="M28 42c-2-17 7-26 20-26s22 9 20 26c-1-5-3-9-5-12-9 1-21 1-30 0-2 3-4 7-5 12z"/>' },
  { front: '<path d="M28 42c-3-16 5-28 21-28 13 0 22 9 19 28-1-6-4-11-7-14-8 3-17 3-25-3-4 4-7 10-8 17z"/>' },
  {
    front:
      '<circle cx="33" cy="25" r="7"/><circle cx="42" cy="19" r="7"/><circle cx="53" cy="18" r="7"/><circle cx="62" cy="24" r="7"/><path d="M28 41c-1-8 0-14 4-19h32c4 5 5 11 4 19l-3-9H31z"/>',
  },
  { front: '<path d="M29 44c-3-7-2-14 3-19-1 6-1 11-1 15zM67 44c3-7 2-14-3-19 1 6 1 11 1 15z"/>' },
  {
    front: '<path d="M28 42c-2-12 0-18 5-22 2-8 20-13 32-4 5 6 5 16 3 26-1-5-2-8-4-12-10 0-20-2-27-7-4 5-7 11-9 19z"/>',
  },
  { front: '<path d="M28 40c0-15 8-23 20-23s20 8 20 23l-3-8c-4-6-10-8-17-8s-13 2-17 8z" opacity=".75"/>' },
]

/**
 * The empty entries set the odds: three of six leave about half of the men without a beard.
 */
const BEARDS = [
  '',
  '',
  '',
  '<path d="M30 45c3 5 6 8 10 8 5-2 11-2 16 0 4 0 7-3 10-8 1 14-7 23-18 23s-19-9-18-23z"/>',
  '<path d="M39 55c3-4 6-3 9-2 3-1 6-2 9 2-3 1-6 1-9 0-3 1-6 1-9 0z"/>',
  '<path d="M41 60c2-2 12-2 14 0 0 5-3 8-7 8s-7-3-7-8z"/>',
]

/**
 * Centred on x 29 and 67, just below the ears, which are circles at 29.5 and 66.5. Two of the four
 * entries are empty, so half of the women wear none.
 */
const EARRINGS = [
  '',
  '',
  '<g fill="#e2b64a"><circle cx="29" cy="51.500" r="1.800"/><circle cx="67" cy="51.500" r="1.800"/></g>',
  '<g fill="#5bb0a8"><circle cx="29" cy="52" r="2.200"/><circle cx="67" cy="52" r="2.200"/></g>',
]

/**
 * Stroke colour, width and round ends come from the group around them unless a path sets its own.
 * A stroke of almost no length with round ends shows as a dot: that is how the pupils and the
 * white glint are made.
 */
const EYES = [
  '<path stroke-width="4" d="M40 43v.6M56 43v.6"/>',
  '<path stroke-width="3.600" d="M40.500 43.500v.1M55.500 43.500v.1"/><path d="M37 41.500l-1.500-1M59 41.500l1.500-1"/>',
  '<path d="M37 44c1.500-2.600 5-2.600 6.500 0M52.500 44c1.500-2.600 5-2.600 6.500 0"/>',
  '<path stroke-width="4" d="M40 43v.8M56 43v.8"/><path stroke="#fff" stroke-width="1.200" d="M41 42.400v.1M57 42.400v.1"/>',
]

const BROWS = [
  '<path d="M36 38c2-2 5-2 8-1M52 37c3-1 6-1 8 1"/>',
  '<path d="M36 37.500h8M52 37.500h8"/>',
  '<path d="M36.500 37c2-2.500 5-2.500 7-1M52.500 36c2-1.500 5-1.500 7 1"/>',
]

/**
 * The coloured mouth has to stay last, as men choose from the first three only. The white one
 * names its fill because the group around it has none.
 */
const MOUTHS = [
  '<path d="M42 56c3 4 9 4 12 0"/>',
  '<path fill="#fff" d="M42 55.500h12c-1 5-11 5-12 0z"/>',
  '<path d="M43 57c3 2 7 2 10-.5"/>',
  '<path stroke="#b4483f" stroke-width="2.600" d="M43 56.500c3 2.500 7 2.500 10 0"/>',
]

/**
 * This and the next drawing must stand above `GLASSES`, which reads them while the module loads.
 */
const ROUND =
  '<g fill="#fff" fill-opacity=".18" stroke="#333a44" stroke-width="1.600"><circle cx="40" cy="44" r="6.500"/><circle cx="56" cy="44" r="6.500"/><path fill="none" d="M46.500 43c1-1 2-1 3 0M33.500 43l-4-1M62.500 43l4-1"/></g>'
const SQUARE =
  '<g fill="#fff" fill-opacity=".18" stroke="#7a3b2e" stroke-width="1.800"><rect x="33" y="39" width="13" height="9.500" rx="3"/><rect x="50" y="39" width="13" height="9.500" rx="3"/><path fill="none" d="M46 42.500h4"/></g>'
/**
 * Two of seven entries hold glasses, so somewhat more than a quarter of the faces wear them.
 */
const GLASSES = ['', '', '', ROUND, '', SQUARE, '']
