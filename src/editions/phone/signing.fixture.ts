import { createECDH, createHash, createPrivateKey, sign } from 'node:crypto'

/** The key pair of the local deployment follows from a word: it guards nothing. */
const pair = createECDH('prime256v1')
pair.setPrivateKey(createHash('sha256').update('local').digest())
const point = pair.getPublicKey()
const [d, x, y] = [pair.getPrivateKey(), point.subarray(1, 33), point.subarray(33)].map(part =>
  part.toString('base64url'),
)
const key = createPrivateKey({ format: 'jwk', key: { kty: 'EC', crv: 'P-256', d: d!, x: x!, y: y! } })

/** The text of `<channel>-www.json`. */
export function signedDescriptor(channel: string, build: string, sha256: string): string {
  const signature = sign('sha256', Buffer.from(`${channel}:${build}:${sha256}`), { key, dsaEncoding: 'ieee-p1363' })
  return JSON.stringify({ sha256, signature: signature.toString('base64') })
}
