import { Announced, type Events } from '../../seam/service';
import { type PeriodRange, periodRange } from './periods';

export interface DashboardService {
  /** Tells the dashboards of all windows that statistics of another of the operator's devices have come in. */
  readonly numbersArrived: Events<null>;
  /** In the days by which the station counts: those of a window in another time zone begin earlier or later. */
  periodRange(...asked: Parameters<typeof periodRange>): Promise<PeriodRange>;
}

const numbersArrived = new Announced<null>();

export const dashboardService: DashboardService = {
  numbersArrived,
  periodRange: async (...asked) => periodRange(...asked),
};

export function noteNumbersArrived(): void {
  numbersArrived.announce(null);
}
