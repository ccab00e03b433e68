import { base64ToBytes, bytesToBase64 } from '../../foundation/base64';
import type { LinkEvents, LinkModule } from '../../native/link-modules/api';
import type { ByteStream } from './byte-stream';
import { connectionStream } from './connection-stream';

/** The stream that began to open the link of a module last. Only it may take the link down again. */
const owners = new WeakMap<object, object>();

interface ModuleLink<Module> {
  readonly module: Module | null;
  /** What opening and writing fail with in a build without the module. */
  readonly missing: { readonly open: string; readonly write: string };
  /** Looks, before the link of an older stream is touched, whether this one can be opened; fails when it can't. */
  readonly check?: (module: Module) => Promise<void>;
  /** Completes when the link is up. */
  readonly connect: (module: Module) => Promise<void>;
  /** Why a link that came up is of no use after all. */
  readonly flaw?: (module: Module) => string | null;
}

/** A stream over a module that carries one link at a time. */
export function moduleStream<Module extends LinkModule<Events>, Events extends LinkEvents>(
  link: ModuleLink<Module>,
): ByteStream {
  const { module, missing } = link;
  return connectionStream(async (events, unwanted) => {
    if (!module) throw new Error(missing.open);
    const owner = {};
    const subscriptions = [
      module.addListener('onData', ({ data }) => events.data(base64ToBytes(data))),
      module.addListener('onClose', ({ reason }) => events.closed(new Error(reason))),
    ];
    const close = async () => {
      for (const subscription of subscriptions.splice(0)) subscription.remove();
      if (owners.get(module) !== owner) return;
      owners.delete(module);
      await module.disconnect();
    };
    unwanted.addEventListener('abort', () => void close().catch(() => {}));
    await link.check?.(module);
    if (unwanted.aborted) throw new Error('Nobody waits for the link any more.');
    owners.set(module, owner);
    await link.connect(module);
    // A module that was told to stop while it connected may have come up all the same.
    if (unwanted.aborted && !owners.has(module)) await module.disconnect();
    const flaw = link.flaw?.(module) ?? null;
    if (flaw !== null) throw new Error(flaw);
    return { write: (bytes) => module.write(bytesToBase64(bytes)), close };
  }, missing.write);
}
