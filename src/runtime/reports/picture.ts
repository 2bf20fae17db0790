import { sleep } from '../../base/clock'
import { log } from '../../base/log'
import { bridge } from '../../base/phone-app'

declare module '../../base/phone-app' {
  interface PhoneBridge {
    /** Takes a picture of the screen; where the app can. */
    screenshot?: {
      take(): Promise<string>
      read(file: string): Promise<Blob>
      remove(file: string): Promise<void>
    }
  }
}

const WIDTH = 1024
const QUALITY = 0.7

/** The screen as a small JPEG data address, where the platform can take one. */
export async function takePicture(): Promise<string | null> {
  const camera = bridge()?.screenshot
  if (!camera) return null
  try {
    await repaints(2)
    await sleep(80)
    const file = await camera.take()
    const picture = await camera.read(file)
    camera.remove(file).catch(failure => log(`screenshot file already removed ${failure}`))
    const small = await asJpeg(picture)
    log(`Screenshot ${picture.size} bytes, ${small.length} characters as JPEG`)
    return small
  } catch (failure) {
    log(`Screenshot failed with error: ${failure}`)
    return null
  }
}

async function asJpeg(picture: Blob): Promise<string> {
  const bitmap = await createImageBitmap(picture)
  const canvas = document.createElement('canvas')
  canvas.width = WIDTH
  canvas.height = Math.round((bitmap.height * WIDTH) / bitmap.width)
  canvas.getContext('2d')?.drawImage(bitmap, 0, 0, canvas.width, canvas.height)
  bitmap.close()
  return canvas.toDataURL('image/jpeg', QUALITY)
}

async function repaints(count: number): Promise<void> {
  for (let left = count; left > 0; left--) await new Promise(requestAnimationFrame)
}
