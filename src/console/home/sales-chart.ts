/*
 * Shows monthly sales and expenses as a bar chart. The canvas gets its spoken description first;
 * the drawing then waits until the canvas comes near the visible area, loads the library, builds
 * the chart and colours it from the page's style. Later colour changes only repaint the chart that
 * the canvas holds at that moment.
 */
import type { Chart } from 'chart.js'
import { colourAt, onColourChange } from '../../core/colours'
import { money, roundMoney } from '../../core/format'

interface Month {
  label: string
  sales: number
  expenses: number
}

/**
 * Canvases that already repaint on a colour change. Drawing again must not add a second listener.
 */
const watched = new WeakSet<HTMLElement>()

/**
 * Draws the months as pairs of bars. The chart library is fetched when somebody comes near; without it the figures beside
 * the chart stand alone.
 */
export async function drawSalesChart(canvas: HTMLCanvasElement, months: Month[]): Promise<void> {
  // Set before the wait, so that the figures can be read out even if the chart is never drawn.
  canvas.ariaLabel = `Sales and expenses by month. ${months
    .map(({ label, sales, expenses }) => `${label}: ${money(sales)} / ${money(expenses)}`)
    .join('. ')}.`
  await comesNear(canvas)
  try {
    const library = await import('chart.js')
    const { BarController, BarElement, CategoryScale, Chart, Legend, LinearScale, Tooltip } = library
    Chart.register(BarController, BarElement, CategoryScale, Legend, LinearScale, Tooltip)
    // Chart.js refuses a canvas that still has a chart. Nothing is awaited between this line and
    // the new chart, so two calls that waited side by side can't collide: the later one replaces
    // the earlier.
    Chart.getChart(canvas)?.destroy()
    const chart = new Chart(canvas, {
      type: 'bar',
      data: {
        labels: months.map(({ label }) => label),
        datasets: [
          { label: 'Sales', data: months.map(({ sales }) => sales) },
          { label: 'Expenses', data: months.map(({ expenses }) => expenses) },
        ],
      },
      options: {
        responsive: true,
        maintainAspectRatio: false,
        animation: false,
        datasets: { bar: { borderRadius: 2, categoryPercentage: 0.76 } },
        plugins: {
          legend: { position: 'bottom', labels: { boxWidth: 10, boxHeight: 10 } },
          tooltip: { callbacks: { label: ({ dataset, parsed }) => `${dataset.label}: ${money(parsed.y)}` } },
        },
        scales: {
          x: {
            grid: { display: false },
            // Month above year: side by side they would have to be tilted.
            ticks: { maxRotation: 0, callback: (_, at) => months[at]!.label.split(' ') },
          },
          y: {
            beginAtZero: true,
            border: { display: false },
            ticks: { maxTicksLimit: 5, callback: (value) => roundMoney(Number(value)) },
          },
        },
      },
    })
    paint(chart)
    if (watched.has(canvas)) return
    watched.add(canvas)
    // Looks the chart up anew each time, since the one built here may have been replaced by a
    // later draw.
    onColourChange(() => paint(Chart.getChart(canvas)))
  } catch (error) {
    // A library that couldn't be loaded ends here too, so the caller sees no rejection.
    console.warn('The chart could not be drawn', error)
  }
}

/** Settles once the element is less than a screen away. */
function comesNear(element: HTMLElement): Promise<void> {
  return new Promise((resolve) => {
    const watch = new IntersectionObserver(
      (places) => {
        // The observer also reports once right after it starts, even for an element that is far
        // away.
        if (!places.some(({ isIntersecting }) => isIntersecting)) return
        watch.disconnect()
        resolve()
      },
      { rootMargin: '300px' },
    )
    watch.observe(element)
  })
}

/**
 * Does nothing when the canvas has no chart. Otherwise it writes the current colours into the
 * chart's own data and options, which show only after the update at the end.
 */
function paint(chart?: Chart): void {
  if (!chart) return
  const { canvas, data, options } = chart
  const text = colourAt(canvas, '--ink-2')
  // The position picks the dataset, so this order must match the one in which they were built:
  // sales at 0, expenses at 1.
  for (const [at, token] of ['--accent-fill', '--edge'].entries()) {
    const bars = data.datasets[at]!
    bars.backgroundColor = bars.hoverBackgroundColor = colourAt(canvas, token)
  }
  options.font = { family: getComputedStyle(canvas).fontFamily }
  options.plugins!.legend!.labels!.color = text
  for (const scale of Object.values(options.scales!)) scale!.ticks!.color = text
  options.scales!.y!.grid = { color: colourAt(canvas, '--line') }
  chart.update()
}
