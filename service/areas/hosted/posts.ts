/*
 * Keeps posts in a list shared by two procedures, one adding a post under a random id and the
 * other reading it back.
 */
import { randomUUID } from 'node:crypto'
import { type HostedAnswer, type HostedRequest, refusal } from './request'

/** Published problems; one address is published once. */
export function postProcedures() {
  const posts: { id: string; hash: unknown; content: unknown }[] = []
  return {
    publish_post({ p_hash: hash, p_content: content }: HostedRequest['fields']): HostedAnswer {
      const known = posts.find(post => post.hash === hash)
      // The message carries the earlier post's id, with which `post_get` can still fetch it.
      if (known) return refusal(400, `DUPLICATE: ${known.id}`)
      const id = randomUUID()
      posts.push({ id, hash, content })
      return { body: id }
    },
    post_get({ post_id }: HostedRequest['fields']): HostedAnswer {
      const post = posts.find(({ id }) => id === post_id)
      return post ? { body: { meta: {}, content: post.content } } : refusal(404, 'No such post')
    },
  }
}
