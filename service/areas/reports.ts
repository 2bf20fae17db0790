/*
 * Accepts bug reports and petitions with fixed answers, and hands uploaded pictures to the
 * service's picture store.
 */
import type { Answers, Area } from '../area'
import type { Service } from '../service'

/** Bug reports and their pictures. */
export class Reports implements Area {
  constructor(private readonly service: Service) {}

  readonly answers: Answers = {
    '/can_bugreport': () => ({ ok: true }),
    '/magicstorage/upload': ({ fields }) => {
      const { pictures } = this.service
      const stored = pictures.store(String(fields.image))
      // Only avatars and logos get a preview path, built from the stored id. If nothing was
      // stored, the answer is the format error below.
      if (stored && ['avatar', 'logo'].includes(String(fields.type)))
        return { ...stored, preview: [`images/preview/256/${stored.id}`] }
      return stored ?? { error: '{Unknownimageformat}' }
    },
    '/petition': () => ({ ok: true, pid: 42 }),
  }
}
