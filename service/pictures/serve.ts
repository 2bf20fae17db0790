import { createHash } from 'node:crypto'
import type { ServerResponse } from 'node:http'
import { drawFace } from './face'
import { drawEmblem, drawIcon } from './icons'
import { drawPlayIcon } from './play-icons'

interface Picture {
  type: string
  data: Buffer | string
}

const UPLOAD = /^(?:data:(image\/(?:png|jpeg|webp|gif));base64,)?([A-Za-z\d+/]+=*)$/

/** Pictures of people and clubs: those that somebody uploaded, and drawn ones for all other ids; "c…" are clubs. */
export class Pictures {
  private readonly uploads = new Map<string, Picture>()

  /** Keeps an uploaded picture, a data address or bare base64; undefined when it is none. */
  store(text: string): { id: string; size: number; resolution: string } | undefined {
    const [, type = 'image/png', base64] = UPLOAD.exec(text) ?? []
    if (!base64) return undefined
    const data = Buffer.from(base64, 'base64')
    const id = createHash('md5').update(data).digest('hex')
    this.uploads.set(id, { type, data })
    return { id, size: data.length, resolution: resolutionOf(data) }
  }

  get(id: string): Picture {
    return this.uploads.get(id) ?? svg(id.startsWith('c') ? drawEmblem(id) : drawFace(id))
  }
}

/** `1024x700`, which only PNG tells at a fixed place; empty for other kinds. */
function resolutionOf(data: Buffer): string {
  return data.toString('latin1', 1, 4) === 'PNG' ? `${data.readUInt32BE(16)}x${data.readUInt32BE(20)}` : ''
}

const svg = (data: string): Picture => ({ type: 'image/svg+xml', data })

/**
 * Answers the addresses of pictures: `/faces/256/<id>.webp`, `/images/avatar/48/<id>`, `/photo/48/900`, `/icons/96/pref`.
 * A drawing serves every size. False for all other addresses.
 */
export function sendPicture(pictures: Pictures, path: string, response: ServerResponse): boolean {
  const [, face] = /^\/(?:faces\/\d+|images\/\w+(?:\/\d+)?)\/([\da-f]{32})(?:\.webp)?$/.exec(path) ?? []
  const [, person] = /^\/photo\/\d+\/(\d+)$/.exec(path) ?? []
  const [, name] = /^\/icons\/\w+\/([\w.]+)$/.exec(path) ?? []
  const drawing = name && (drawIcon(name) ?? drawPlayIcon(name))
  const id = face ?? (person && createHash('md5').update(person).digest('hex'))
  const picture = id ? pictures.get(id) : drawing ? svg(drawing) : undefined
  if (!picture) return false
  response.writeHead(200, {
    'Content-Type': picture.type,
    'Cache-Control': 'max-age=86400',
    'Access-Control-Allow-Origin': '*',
  })
  response.end(picture.data)
  return true
}
