/** The worker's side of the browser, as far as it is used. The compiler's own description excludes that of pages. */
export interface WorkerScope {
  registration: {
    /**
     * With renotify set, the browser demands a tag that isn't empty and otherwise rejects with a
     * TypeError.
     */
    showNotification(title: string, options: NotificationOptions & { renotify?: boolean }): Promise<void>
  }
  clients: {
    claim(): Promise<void>
    matchAll(options: { type: 'window'; includeUncontrolled: boolean }): Promise<OpenWindow[]>
    openWindow(url: string): Promise<unknown>
  }
  skipWaiting(): Promise<void>
  addEventListener(type: 'install' | 'activate', listener: (event: LastingEvent) => void): void
  addEventListener(type: 'fetch', listener: (event: FetchEvent) => void): void
  /**
   * The data is null when a push carries no payload, so it has to be checked before text() is
   * called.
   */
  addEventListener(type: 'push', listener: (event: LastingEvent & { data: { text(): string } | null }) => void): void
  addEventListener(
    type: 'notificationclick',
    listener: (event: LastingEvent & { notification: Notification }) => void,
  ): void
}

export interface LastingEvent {
  /**
   * Keeps the worker running until the promise settles; a rejection during install makes that
   * installation fail.
   */
  waitUntil(work: Promise<unknown>): void
}

export interface FetchEvent extends LastingEvent {
  request: Request
  /**
   * Must be called while the fetch event is being dispatched, not after an await.
   */
  respondWith(answer: Promise<Response>): void
}

interface OpenWindow {
  url: string
  postMessage(message: unknown): void
  focus(): Promise<unknown>
}
