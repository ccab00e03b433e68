import { lazy, Suspense } from 'react';
import { carModule } from '../../native/car';

/** What a car shows needs the whole map, which no browser should load for it. */
const CarWatch = lazy(async () => ({ default: (await import('./car-watch')).CarWatch }));

/** Feeds the display of the car that the phone is connected to. Shows nothing here. */
export function CarBridge() {
  return carModule ? (
    <Suspense fallback={null}>
      <CarWatch car={carModule} />
    </Suspense>
  ) : null;
}
