/** The drawing library, with the kinds of charts that the console has. It loads with the first chart. */
import {
  BarController,
  BarElement,
  CategoryScale,
  Chart,
  Legend,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
  Tooltip,
} from 'chart.js'

/** As a function, because what a file does while it loads is left out of the build. */
export function prepareChartLibrary(): typeof Chart {
  Chart.register(
    ...[BarController, BarElement, CategoryScale, Legend, LinearScale],
    ...[LineController, LineElement, PointElement, Tooltip],
  )
  return Chart
}
