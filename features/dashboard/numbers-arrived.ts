import { Announced, type Events } from '../../seam/service';

/** Tells the dashboards of all windows that statistics of another of the operator's devices have come in. */
export interface DashboardService {
  readonly numbersArrived: Events<null>;
}

const numbersArrived = new Announced<null>();

export const dashboardService: DashboardService = { numbersArrived };

export function noteNumbersArrived(): void {
  numbersArrived.announce(null);
}
