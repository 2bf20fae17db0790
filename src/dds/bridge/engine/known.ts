import { lowestNamed, owners, patternOf } from './owners'

// What earlier searches of the deal found out. Positions with the same leader and the same lengths of all suits
// share a slot; a slot's entries say by a pattern for each suit which of these positions they are true of.
// slot:  key u64, block u32, lead u32 (one more than the card that last won out here; 0 for none)
// block: next u32, count u16, room u16, entries; the newest and largest block comes first
// entry: patterns 4 × u32, least u8, most u8, free u16

/** An odd number without order in its bits spreads the keys. */
const SCATTER: u64 = ((<u64>0x9e3779b9) << 32) | 0x7f4a7c15
const SLOTS: u32 = 1 << 17
const SLOT: usize = 16
const SLOT_TABLE = memory.data(2097152)
const CURRENT = memory.data(16, 16)

const HEAD: usize = 8
const ENTRY: usize = 20
const LEAST: usize = 16
const MOST: usize = 17
const ROOM: u32 = 64

const POOL_LIMIT: usize = 64 << 20
let poolEnd: usize = __heap_base
let slotsTaken: u32 = 0

export function forgetAll(): void {
  memory.fill(SLOT_TABLE, 0, SLOTS * SLOT)
  poolEnd = __heap_base
  slotsTaken = 0
}

/** The slot of a key that is never 0. */
export function slotOf(key: u64): usize {
  let index = <u32>((key * SCATTER) >> 47)
  while (true) {
    const slot = SLOT_TABLE + <usize>index * SLOT
    const found = load<u64>(slot)
    if (found === key) return slot
    if (found === 0) {
      if (++slotsTaken > (SLOTS >> 2) * 3) {
        forgetAll()
        return slotOf(key)
      }
      store<u64>(slot, key)
      return slot
    }
    index = (index + 1) & (SLOTS - 1)
  }
}

/** The card whose lead last took the tricks asked for where the suits were as long; -1 for none. */
export function goodLeadOf(slot: usize): i32 {
  return load<i32>(slot, 12) - 1
}

export function rememberLead(slot: usize, key: u64, card: i32): void {
  if (load<u64>(slot) === key) store<i32>(slot, card + 1, 12)
}

/** The newest entry that is true of the cards left and settles whether `need` tricks are there; 0 without one. */
export function recall(slot: usize, left: u64, need: i32): usize {
  store<u32>(CURRENT, owners(left, 0))
  store<u32>(CURRENT, owners(left, 1), 4)
  store<u32>(CURRENT, owners(left, 2), 8)
  store<u32>(CURRENT, owners(left, 3), 12)
  for (let block = <usize>load<u32>(slot, 8); block !== 0; block = load<u32>(block)) {
    const start = block + HEAD
    for (let entry = start + <usize>load<u16>(block, 4) * ENTRY - ENTRY; entry >= start; entry -= ENTRY) {
      if (!fits(entry)) continue
      if (<i32>load<u8>(entry, LEAST) >= need || <i32>load<u8>(entry, MOST) < need) return entry
    }
  }
  return 0
}

/** Whether the named owners are those of the current cards. */
function fits(entry: usize): bool {
  if (ASC_FEATURE_SIMD) {
    const pattern = v128.load(entry)
    const named = v128.xor(pattern, i32x4.sub(pattern, i32x4.splat(1)))
    return !v128.any_true(v128.andnot(v128.xor(pattern, v128.load(CURRENT)), named))
  }
  for (let at: usize = 0; at < 16; at += 4) {
    const pattern = load<u32>(entry + at)
    if (((pattern ^ load<u32>(CURRENT + at)) & ~(pattern ^ (pattern - 1))) !== 0) return false
  }
  return true
}

export function leastOf(entry: usize): i32 {
  return load<u8>(entry, LEAST)
}

/** The lowest card of each suit that an entry depends on. */
export function matteredIn(entry: usize, left: u64): u64 {
  return (
    lowestNamed(load<u32>(entry), left, 0) |
    lowestNamed(load<u32>(entry, 4), left, 1) |
    lowestNamed(load<u32>(entry, 8), left, 2) |
    lowestNamed(load<u32>(entry, 12), left, 3)
  )
}

export function remember(slot: usize, key: u64, left: u64, mattered: u64, least: i32, most: i32): void {
  // The search below may have forgotten everything, this slot included.
  if (load<u64>(slot) !== key) slot = slotOf(key)
  const entry = newEntry(slot)
  if (entry === 0) {
    forgetAll()
    return
  }
  for (let suit = 0; suit < 4; suit++) store<u32>(entry + ((<usize>suit) << 2), patternOf(left, mattered, suit))
  store<u8>(entry, least, LEAST)
  store<u8>(entry, most, MOST)
}

function newEntry(slot: usize): usize {
  let block = <usize>load<u32>(slot, 8)
  let count: u32 = block === 0 ? 0 : load<u16>(block, 4)
  if (block === 0 || count === load<u16>(block, 6)) {
    const room: u32 = block === 0 ? 2 : min<u32>(count * 2, ROOM)
    const fresh = poolEnd
    poolEnd += HEAD + room * ENTRY
    if (!hasMemory(poolEnd)) return 0
    store<u32>(fresh, <u32>block)
    store<u16>(fresh, room, 6)
    store<u32>(slot, <u32>fresh, 8)
    block = fresh
    count = 0
  }
  store<u16>(block, count + 1, 4)
  return block + HEAD + count * ENTRY
}

function hasMemory(end: usize): bool {
  if (end <= (<usize>memory.size()) << 16) return true
  return end <= POOL_LIMIT && memory.grow(16) >= 0
}
