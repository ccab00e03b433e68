import type { PacketDraft } from '../../features/composer/compose-packet';
import type { ComposedSendResult } from '../../features/composer/composed-packets';
import type { Holdings } from '../holdings';
import type { ComposerModule } from '../modules';

const TICK_MS = 15_000;

/** Sends the packets that the operator composed: now, or again and again. */
export class Composer implements ComposerModule {
  private readonly engine: Holdings;

  constructor(engine: Holdings) {
    this.engine = engine;
  }

  start(): void {
    const { engine } = this;
    // The links come right after this, so nothing can go out before the first step.
    engine.every(TICK_MS, 'composer.tick', () => engine.composedPackets.tick());
    engine.follow(
      ({ config }) => [config.savedPackets],
      () => {
        engine.publish({ packetRepeats: engine.composedPackets.statuses() });
        return undefined;
      },
    );
  }

  async sendComposedPacket(packet: PacketDraft): Promise<ComposedSendResult> {
    const { composedPackets, modules } = this.engine;
    const result = await composedPackets.send(packet, true);
    if (result.kind === 'sent') modules.views.refresh();
    return result;
  }
}
