import { $ } from '../core/page'

/** The paid, unpaid and overdue shares of the invoices. The chart library is fetched when the first one is drawn. */
export async function donut(canvasId: string, paid: number, unpaid: number, overdue: number): Promise<void> {
  const canvas = $<HTMLCanvasElement>(canvasId)
  if (!canvas) return
  try {
    const { ArcElement, Chart, DoughnutController, Legend, Tooltip } = await import('chart.js')
    Chart.register(ArcElement, DoughnutController, Legend, Tooltip)
    Chart.getChart(canvas)?.destroy()
    const text = getComputedStyle(canvas).color
    new Chart(canvas, {
      type: 'doughnut',
      data: {
        labels: ['Paid', 'Unpaid', 'Overdue'],
        datasets: [
          { data: [paid, unpaid, overdue], backgroundColor: ['#2a9d8f', '#e9b949', '#e24b4a'], borderWidth: 0 },
        ],
      },
      options: {
        cutout: '66%',
        plugins: {
          legend: {
            position: 'bottom',
            labels: { boxWidth: 12, color: text, font: { family: 'Inter, system-ui, sans-serif' } },
          },
        },
      },
    })
  } catch (error) {
    console.warn('The chart could not be drawn', error)
  }
}
