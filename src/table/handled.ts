const handled = new WeakSet<Event>()

/** The click has found its meaning: it is none on empty table. */
export const markHandled = (event: Event): void => void handled.add(event)

export const isHandled = (event: Event): boolean => handled.has(event)
