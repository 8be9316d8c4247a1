import { supa } from '../../core/client'
import { photoUrl } from '../../core/device/photos'
import { html, type Markup } from '../../core/html'
import type { Task } from './task'

type Photos = { photo_before: string | null; photo_after: string | null } | null

/** By the task and when it was last done: then it may have others. */
const known = new Map<string, PromiseLike<Photos>>()

/** A small picture of what a task has; the list itself comes without. */
export function thumbnail(task: Task, which: 'before' | 'after', label: string): Markup | false {
  return (
    task[`has_photo_${which}`] &&
    html`<img class="thumb" alt="${label}" data-photo="photo_${which}" data-key="${task.id} ${task.done_at}" hidden>`
  )
}

/** Reads the pictures as they come into sight. */
export function showThumbnails(list: HTMLElement): void {
  const sight = new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) {
        if (!isIntersecting) continue
        sight.unobserve(target)
        for (const image of target.querySelectorAll<HTMLImageElement>('img[data-key]')) void show(image)
      }
    },
    { rootMargin: '300px' },
  )
  for (const row of list.children) if (row.querySelector('img[data-key]')) sight.observe(row)
}

async function show(image: HTMLImageElement): Promise<void> {
  const { key = '', photo } = image.dataset
  const asked = known.get(key) ?? read(key.split(' ')[0]!)
  known.set(key, asked)
  const photos = await asked
  if (!photos) return void known.delete(key)
  image.src = await photoUrl(photos[photo as keyof NonNullable<Photos>])
  image.hidden = !image.src
}

const read = (task: string): PromiseLike<Photos> =>
  supa
    .from('worker_tasks')
    .select('photo_before, photo_after')
    .eq('id', task)
    .maybeSingle()
    .then(({ data }) => data)
