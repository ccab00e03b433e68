import { Succession } from '../../seam/succession';
import type { Engine } from '../engine';
import type { Holdings } from '../holdings';

/** Makes what an engine offers each window. */
type Offer<S> = (engine: Holdings) => (gone: AbortSignal) => S;

interface Run<S> {
  readonly engine: Engine;
  readonly servicesFor: (gone: AbortSignal) => S;
}

/** An engine that can be started again while windows are attached: they go on with the services that they hold. */
export class LastingEngine<S extends object> {
  /** Raised when it stops for good, also because another station of this runtime has taken its place. */
  readonly stopped: AbortSignal;
  private readonly stopping = new AbortController();
  private readonly create: () => Engine;
  private readonly offer: Offer<S>;
  private readonly windows = new Map<AbortSignal, Succession<S>>();
  private run: Run<S>;
  private isStartingAgain = false;

  constructor(create: () => Engine, offer: Offer<S>) {
    this.stopped = this.stopping.signal;
    this.create = create;
    this.offer = offer;
    this.run = this.begin();
  }

  servicesFor(gone: AbortSignal): S {
    const window = new Succession(this.run.servicesFor(gone));
    this.windows.set(gone, window);
    gone.addEventListener('abort', () => this.windows.delete(gone));
    return window.services;
  }

  stop(): Promise<void> {
    return this.run.engine.stop();
  }

  /** Resolves when the new engine is up, or says why it isn't. */
  async startAgain(): Promise<void> {
    if (this.stopped.aborted) return;
    const { screens } = this.run.engine.holdings.modules.threads;
    this.isStartingAgain = true;
    this.run = this.begin();
    this.isStartingAgain = false;
    const { engine, servicesFor } = this.run;
    for (const [gone, threads] of screens) engine.holdings.modules.threads.screens.set(gone, threads);
    const successors = [...this.windows].map(([gone, window]) => ({ window, services: servicesFor(gone) }));
    // Whoever calls for help meanwhile is heard as soon as the station is up.
    for (const { window, services } of successors) window.callOn(services);
    await engine.booted;
    for (const { window, services } of successors) window.adopt(services);
  }

  private begin(): Run<S> {
    const engine = this.create();
    const { holdings } = engine;
    holdings.stopped.addEventListener('abort', () => {
      if (!this.isStartingAgain) this.stopping.abort();
    });
    return { engine, servicesFor: this.offer(holdings) };
  }
}
