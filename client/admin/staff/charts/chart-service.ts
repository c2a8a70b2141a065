/** `AdminChartService`: the drawing library for the pages of the console. */
import type { Chart, ChartConfiguration } from 'chart.js'
import { type Observable, peek } from '#client/core'

export type ChartLibrary = typeof Chart
export interface AdminChartService {
  loadChartLibrary(): Promise<ChartLibrary>
  /** A chart that says "Loading" until its page has something to show. The canvas must be there by then. */
  initializeAdminChart(canvas$: Observable<HTMLCanvasElement | null>): Promise<Chart>
}

declare module '#client/core' {
  interface Services {
    AdminChartService: AdminChartService
  }
}

export function makeChartService(): AdminChartService {
  const loadChartLibrary = async () => (await import('./chart-library')).prepareChartLibrary()
  return {
    loadChartLibrary,
    async initializeAdminChart(canvas$) {
      const Library = await loadChartLibrary()
      const context = peek(canvas$)?.getContext('2d')
      if (!context) throw new Error('The page has no canvas for its chart')
      const loading: ChartConfiguration = {
        type: 'bar',
        data: { labels: ['Loading'], datasets: [{ label: 'Loading', data: [100], borderWidth: 1 }] },
        options: { responsive: true, maintainAspectRatio: false, animation: { duration: 0 } },
      }
      return new Library(context, loading)
    },
  }
}
