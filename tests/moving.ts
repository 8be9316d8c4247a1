import type { Page } from 'playwright-core'

/** What has moved within the page since it shows, without anybody doing anything. */
export function whatMoved(page: Page): Promise<string[]> {
  return page.evaluate(
    () =>
      new Promise<string[]>((resolve) => {
        new PerformanceObserver((list) =>
          resolve(
            (list.getEntries() as any[]).flatMap(({ sources }) =>
              sources.flatMap(({ node }: any) => (node?.closest?.('#content') ? [node.outerHTML.slice(0, 80)] : [])),
            ),
          ),
        ).observe({ type: 'layout-shift', buffered: true })
        setTimeout(() => resolve([]), 300)
      }),
  )
}
