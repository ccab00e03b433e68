import type { ApplyQueue } from '../foundation/apply-queue';
import { asError } from '../foundation/as-error';
import type { Transport } from './transport';
import type { TransportHub } from './transport-hub';

export interface RebuildRequest {
  readonly hub: TransportHub;
  /** How each link in the hub was built, by channel. Belongs to the caller, who hands it in again the next time. */
  readonly signatures: Map<string, string>;
  /** How each channel that should run is to be built, in the order of the channels. */
  readonly desired: ReadonlyMap<string, string>;
  /** Null for a channel that can't have a link now; it is asked for again the next time. */
  readonly build: (channelId: string) => Transport | null;
  readonly onDialSettled: (transport: Transport, error: Error | null) => void;
  /** Nobody wants the links any more. */
  readonly stopped?: () => boolean;
}

/** Brings the links in step with the channels and leaves alone those that are built as they should be. */
export async function rebuildChannelTransports(request: RebuildRequest): Promise<void> {
  const { hub, signatures, desired, build, onDialSettled } = request;
  const stale = [...signatures.keys()].filter((id) => desired.get(id) !== signatures.get(id) || !hub.get(id));
  await Promise.all(
    stale.map(async (id) => {
      const transport = hub.get(id);
      if (transport) await closeQuietly(transport);
      hub.remove(id);
      signatures.delete(id);
    }),
  );
  if (request.stopped?.()) return;

  const added: Transport[] = [];
  for (const [id, signature] of desired) {
    if (signatures.has(id)) continue;
    const transport = build(id);
    if (!transport) continue;
    hub.add(transport);
    signatures.set(id, signature);
    added.push(transport);
  }
  for (const transport of added) {
    void failureOf(startDial(transport)).then((error) => onDialSettled(transport, error));
  }
}

/** A dial under way. In a record, so that it can be handed on without waiting for its end. */
export interface RedialStart {
  readonly dial: Promise<void>;
}

/** Closes a link and dials it anew; null when nobody wants it any more. */
export async function redialTransport(transport: Transport, isWanted: () => boolean): Promise<RedialStart | null> {
  if (!isWanted()) return null;
  await closeQuietly(transport);
  return isWanted() ? { dial: startDial(transport) } : null;
}

export interface RestartOutcome {
  readonly error: Error | null;
}

/** Dials a link anew that has gone silent. Others may work on the links while the server lets this one wait. */
export async function restartStaleTransport(
  transport: Transport,
  queue: Pick<ApplyQueue<never>, 'exclusive'>,
  isWanted: () => boolean,
): Promise<RestartOutcome | null> {
  const start = await queue.exclusive(() => redialTransport(transport, isWanted)).catch(() => null);
  return start && { error: await failureOf(start.dial) };
}

/** Whatever keeps a link from dialling belongs to that dial, also when it is known at once. */
async function startDial(transport: Transport): Promise<void> {
  await transport.connect();
}

function failureOf(dial: Promise<void>): Promise<Error | null> {
  return dial.then(() => null, asError);
}

async function closeQuietly(transport: Transport): Promise<void> {
  try {
    await transport.close();
  } catch {
    // The link is given up either way.
  }
}
