import { cutText } from '@lumet/core/cut-text'

const MAX_LENGTH = 30

/** An id made of a name's ASCII letters and digits; empty when it has none. */
export function slugFromName(name: string): string {
  return name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, MAX_LENGTH)
    .replace(/-$/, '')
}

/** Letters and digits of every script stay, so that a Chinese title gives a Chinese slug. Empty when it has none. */
export function slugFromTitle(title: string, maxLength: number): string {
  const words = title
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '-')
    .replace(/^-/, '')
  return cutText(words, maxLength).replace(/-$/, '')
}

/** The slug itself, or with the first free number behind it. */
export function freeSlug(slug: string, isTaken: (id: string) => boolean, separator = '-'): string {
  let id = slug
  for (let i = 2; isTaken(id); i++) id = `${slug}${separator}${i}`
  return id
}
