import { captureCrash } from '../foundation/reports/crash-reports';

export type Unsubscribe = () => void;

/** Listeners in the order they came. One that throws keeps neither the others nor the link from working. */
export class ListenerSet<Arguments extends readonly unknown[]> {
  private readonly listeners = new Set<(...args: Arguments) => void>();

  add(listener: (...args: Arguments) => void): Unsubscribe {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  }

  tell(...args: Arguments): void {
    // A copy, since a listener may add or remove listeners.
    for (const listener of [...this.listeners]) {
      try {
        listener(...args);
      } catch (error) {
        // The listener's own fault: a broken screen must not take the radio link down with it.
        captureCrash(error, 'nonfatal', { where: 'links.listener' });
      }
    }
  }
}
