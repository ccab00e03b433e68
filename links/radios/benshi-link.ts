/*
 * Puts a control client beside the packet stream of a radio whose device name is recognised, and
 * hands other streams back untouched. Where both share one stream, a splitter sends control frames
 * to the client and the rest to the data listeners; with a vendor channel, control goes over that
 * and packets pass whole. Controllable links sit in a module-wide map by transport id, from the
 * end of opening until the stream closes, and subscribers hear of both changes.
 */
import { ListenerSet, type Unsubscribe } from '../listener-set';
import type { ByteStream } from '../streams/byte-stream';
import { BenshiClient, BenshiSplitter, decodeBenshiMessage, encodeBenshiMessage } from './benshi-protocol';

/** The radios that Benshi makes, by how their device names begin, in the order in which they are tried. */
const MODELS = [
  ['uv-50pro', 'UV-50PRO', /^uv-?50\s?pro/],
  ['uv-pro', 'UV-PRO', /^(uv-?pro|uv-p$)/],
  ['vr-n7600', 'VR-N7600', /^vr-?n7600/],
  ['vr-n7500', 'VR-N7500', /^vr-?n7500/],
  ['vr-n76', 'VR-N76', /^vr-?n76(?![0-9])/],
  ['ga-5wb', 'GA-5WB', /^ga-?5wb/],
] as const;

export type BenshiModelId = (typeof MODELS)[number][0];

/**
 * The patterns are lower case and bound to the start, so "My UV-PRO" matches none.
 */
export function benshiModelOf(deviceName: string): BenshiModelId | null {
  const name = deviceName.trim().toLowerCase();
  return MODELS.find(([, , pattern]) => pattern.test(name))?.[0] ?? null;
}

export function benshiModelLabel(model: BenshiModelId): string {
  return MODELS.find(([id]) => id === model)![1];
}

/** The control side of an open link to such a radio. */
export interface BenshiLink {
  readonly model: BenshiModelId;
  readonly client: BenshiClient;
}

const links = new Map<string, BenshiLink>();
const listeners = new ListenerSet<[]>();

export function benshiLinkFor(transportId: string): BenshiLink | null {
  return links.get(transportId) ?? null;
}

/** Calls whenever a radio can be controlled, or can't any more. */
export function subscribeBenshiLinks(listener: () => void): Unsubscribe {
  return listeners.add(listener);
}

/** Lets the radio be controlled over the link that carries its packets. Links to other radios stay as they are. */
export function withBenshiControl(transportId: string, deviceName: string, stream: ByteStream): ByteStream {
  const model = benshiModelOf(deviceName);
  return model === null ? stream : controlled(transportId, model, stream);
}

function controlled(transportId: string, model: BenshiModelId, stream: ByteStream): ByteStream {
  // These listeners outlast a reopening, which renews only the subscriptions to the stream below.
  const data = new ListenerSet<[Uint8Array]>();
  const splitter = new BenshiSplitter();
  let subscriptions: readonly Unsubscribe[] = [];
  let hasVendorChannel = false;
  let link: BenshiLink | null = null;

  function receive(bytes: Uint8Array): void {
    if (hasVendorChannel) {
      data.tell(bytes);
      return;
    }
    const { kiss, frames } = splitter.push(bytes);
    for (const frame of frames) link?.client.handle(frame);
    // A chunk may hold nothing but control bytes, or the start of a frame that the splitter keeps
    // back.
    if (kiss.length > 0) data.tell(kiss);
  }

  function attach(client: BenshiClient): void {
    link = { model, client };
    links.set(transportId, link);
    listeners.tell();
  }

  function detach(): void {
    const gone = link;
    link = null;
    gone?.client.abandon();
    // Another stream may have taken over this transport id; its entry has to stay.
    if (!gone || links.get(transportId) !== gone) return;
    links.delete(transportId);
    listeners.tell();
  }

  function unsubscribe(): void {
    for (const leave of subscriptions) leave();
    subscriptions = [];
  }

  return {
    async open() {
      // Without this, opening again would handle each byte twice, and half a frame from before
      // could swallow the first new bytes.
      unsubscribe();
      splitter.reset();
      hasVendorChannel = false;
      subscriptions = [stream.onData(receive), stream.onClose(detach)];
      await stream.open();
      if (!stream.vendor) {
        attach(new BenshiClient((bytes) => stream.write(bytes)));
        return;
      }
      const vendor = stream.vendor();
      // This one carries packets only.
      if (!vendor) return;
      hasVendorChannel = true;
      // The vendor channel takes messages without the four-byte frame head; undefined keeps the
      // default timeout.
      const client = new BenshiClient((message) => vendor.write(message), undefined, encodeBenshiMessage);
      const leaveVendor = vendor.onMessage((bytes) => {
        const message = decodeBenshiMessage(bytes);
        if (message) client.handle(message);
      });
      subscriptions = [...subscriptions, leaveVendor];
      attach(client);
    },
    async close() {
      // Done by hand, since the next step drops the subscription that would detach on the stream's
      // close.
      detach();
      unsubscribe();
      await stream.close();
    },
    write: (bytes) => stream.write(bytes),
    onData: (listener) => data.add(listener),
    onClose: (listener) => stream.onClose(listener),
    ...offeredBy(stream),
  };
}

/** What only some streams can tell, for a stream that wraps one. */
export function offeredBy(
  stream: ByteStream,
): Pick<ByteStream, 'framing' | 'receiveOnly' | 'maxWriteBytes' | 'vendor'> {
  // A method appears only if the stream has it, because its presence is itself a sign: open()
  // tells by vendor where control travels.
  return {
    ...(stream.framing && { framing: () => stream.framing!() }),
    ...(stream.receiveOnly && { receiveOnly: () => stream.receiveOnly!() }),
    ...(stream.maxWriteBytes && { maxWriteBytes: () => stream.maxWriteBytes!() }),
    ...(stream.vendor && { vendor: () => stream.vendor!() }),
  };
}
