import { Bus } from '../../base/bus'
import type { Cardholder } from './cardholder'
import { isSameRect } from './rects'

declare module '../../base/bus' {
  interface BusEvents {
    /** The user changed a setting of the table's appearance. */
    optionchanged: { name: string }
  }
}

/** Lets a holder follow its element, its table and the user's settings for as long as the table is open. */
export function connect(owner: Cardholder): void {
  const { table, pack, size, options } = owner
  const { scope } = table
  scope.add(Bus.on('newdeck', () => owner.changed('newdeck')))
  scope.add(Bus.on('recheckcardholder', () => verifyRect(owner)))
  scope.add(
    Bus.on('optionchanged', ({ name }) => {
      if (name === 'trumpleft' && table.isbridge && owner.isHand) owner.resort()
    }),
  )

  // The check may resize the element again, which an observer must not do while it reports.
  const check = () => void owner.sizeControl('observe')
  const observer = new ResizeObserver(entries => {
    if (entries.some(({ contentRect }) => contentRect.width || contentRect.height)) Bus.delay(check)
  })
  observer.observe(owner.holder)
  scope.add(() => observer.disconnect())
  table.addResizeListener(() => owner.gameResize())
  owner.checks.start()

  if (typeof options.scale !== 'number') return
  pack.addResizeUnified(() => {
    size.setMinWidth()
    if (size.reviseSizes()) owner.changed('scale')
  })
}

function verifyRect(owner: Cardholder): void {
  if (owner.options.scale !== 'holder' || !owner.myRect || isSameRect(owner.myRect, owner.getRect())) return
  owner.voidRect()
  owner.changed('verifyrect')
}
