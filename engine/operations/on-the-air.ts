import type { Holdings } from '../holdings';

/**
 * Whether something goes on that ends when the program does, besides messages and beacons: a packet session, a file, a
 * picture or Morse code on its way, or the wait for one.
 */
export function isOnTheAir({ modules, features }: Holdings): boolean {
  const { terminal, radioFiles } = modules.runtimes;
  const { listening } = features;
  return (
    (terminal?.state ?? []).some(({ status }) => status.state !== 'disconnected') ||
    radioFiles?.isMoving() === true ||
    listening.sstvSending() ||
    listening.sstvListening() ||
    listening.cwSending() ||
    listening.cwListening()
  );
}
