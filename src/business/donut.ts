/*
 * Draws a doughnut chart on a canvas of the page and keeps its legend in the canvas's text colour
 * when the colours change. Without the canvas nothing is loaded, and a failure is only logged.
 */
import { onColourChange } from '../core/colours'
import { $ } from '../core/page'

/**
 * Canvases that listen for colours already, so that drawing again doesn't add a second listener.
 */
const watched = new WeakSet<HTMLElement>()

/** The paid, unpaid and overdue shares of the invoices. The chart library is fetched when the first one is drawn. */
export async function donut(canvasId: string, paid: number, unpaid: number, overdue: number): Promise<void> {
  const canvas = $<HTMLCanvasElement>(canvasId)
  if (!canvas) return
  try {
    const { ArcElement, Chart, DoughnutController, Legend, Tooltip } = await import('chart.js')
    Chart.register(ArcElement, DoughnutController, Legend, Tooltip)
    // Chart.js refuses a canvas that another chart still holds.
    Chart.getChart(canvas)?.destroy()
    new Chart(canvas, {
      type: 'doughnut',
      data: {
        labels: ['Paid', 'Unpaid', 'Overdue'],
        datasets: [
          { data: [paid, unpaid, overdue], backgroundColor: ['#2a9d8f', '#e9b949', '#e24b4a'], borderWidth: 0 },
        ],
      },
      options: {
        animation: false,
        cutout: '66%',
        plugins: {
          legend: {
            position: 'bottom',
            labels: {
              boxWidth: 12,
              color: getComputedStyle(canvas).color,
              font: { family: 'Inter, system-ui, sans-serif' },
            },
          },
        },
      },
    })
    if (watched.has(canvas)) return
    watched.add(canvas)
    onColourChange(() => {
      // Looked up each time, as a redraw replaces the chart that was there when the listener was
      // added.
      const chart = Chart.getChart(canvas)
      if (!chart) return
      chart.options.plugins!.legend!.labels!.color = getComputedStyle(canvas).color
      chart.update()
    })
  } catch (error) {
    console.warn('The chart could not be drawn', error)
  }
}
