import type { DesktopSerialEntry } from '../links/streams/desktop-serial';
import { FakeKissTnc } from './fake-kiss-tnc';
import { SerialCable } from './serial-cable';

const IDS = { vendorId: 0x1209, productId: 1 };

/** A KISS TNC on a USB port that can be pulled out. */
export class SerialTnc extends FakeKissTnc {
  private readonly cable = new SerialCable();

  /** The computer's list of ports with this one in it, while it is plugged in. */
  readonly listPorts = async (): Promise<readonly DesktopSerialEntry[]> => {
    return this.cable.isThere ? [{ port: this.cable.path, kind: 'usb', ...IDS, product: 'Mobilinkd TNC4' }] : [];
  };

  /** For the search path of a desktop host: see there. */
  deviceLister(): string {
    return this.cable.deviceLister({ ...IDS, manufacturer: 'Mobilinkd' });
  }

  plugIn(): Promise<void> {
    return this.cable.plugInto(this.port);
  }

  pullOut(): void {
    this.cable.pullOut();
  }

  override async start(): Promise<void> {
    await super.start();
    await this.plugIn();
  }

  override async stop(): Promise<void> {
    this.cable.throwAway();
    await super.stop();
  }
}
