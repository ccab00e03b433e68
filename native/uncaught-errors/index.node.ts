import type { WatchUncaughtErrors } from './api';

export const watchUncaughtErrors: WatchUncaughtErrors = ({ thrown, rejected }) => {
  process.on('uncaughtExceptionMonitor', (error) => thrown(error, true));
  // Without a listener of ours, Node.js would end the station for a promise that nobody waited for.
  process.on('unhandledRejection', (reason) => {
    rejected(reason);
    console.error('A promise failed and nobody waited for it', reason);
  });
};
