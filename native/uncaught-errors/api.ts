/** What nobody caught, told before the platform does with it what it always does. */
interface UncaughtErrorHandlers {
  /** Whether the app goes down with it. */
  thrown(error: unknown, isFatal: boolean): void;
  /** A promise failed and nobody waited for it. */
  rejected(reason: unknown): void;
}

export type WatchUncaughtErrors = (handlers: UncaughtErrorHandlers) => void;
