import { AppRegistry } from 'react-native';
import { carModule } from '../../native/car';

const CAR_TIMERS_TASK = 'AprsCarTimers';

/** A phone that shows its map in the car is dark itself, which would stop the script's timers but for a task that runs. */
export function registerCarTimers(): void {
  if (carModule) AppRegistry.registerHeadlessTask(CAR_TIMERS_TASK, () => () => new Promise(() => {}));
}
