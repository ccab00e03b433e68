import type { LinkDevices, ScanObstacle } from '../../../engine/links/link-devices';
import { asError } from '../../../foundation/as-error';
import type { Timing } from '../../../foundation/time/timing';
import { looksLikeBleTnc } from '../../../links/bluetooth/ble';
import type { Channel } from '../../../links/channels/channel';
import type { BleDevice } from '../../../native/link-modules/api';
import { Published } from '../../../seam/service';

interface ScanState {
  readonly isScanning: boolean;
  /** In the order in which they were first heard. */
  readonly devices: readonly BleDevice[];
  readonly problem: ScanProblem | null;
}

export type ScanProblem =
  { readonly kind: ScanObstacle | 'broken-off' } | { readonly kind: 'error'; readonly message: string };

/** A scan takes the phone's battery, and from some radios their link. */
const LONGEST_SCAN_MS = 20_000;

/** Looks for Bluetooth LE devices near the station, and remembers what the last scan has heard. */
export class BleScanner {
  readonly state = new Published<ScanState>({ isScanning: false, devices: [], problem: null });
  private readonly devices: Pick<LinkDevices, 'scan' | 'scanObstacle'>;
  private readonly timing: Timing;
  private scan: AbortController | null = null;

  constructor(devices: Pick<LinkDevices, 'scan' | 'scanObstacle'>, timing: Timing) {
    this.devices = devices;
    this.timing = timing;
  }

  async start(): Promise<void> {
    this.stop();
    const scan = new AbortController();
    this.scan = scan;
    this.state.update((state) => ({ ...state, isScanning: true }));
    try {
      const obstacle = await this.devices.scanObstacle();
      // The user may have gone while the system was asking for permission.
      if (scan.signal.aborted) return;
      if (obstacle) this.giveUp({ kind: obstacle });
      else await this.listen(scan.signal);
    } catch (error) {
      if (scan.signal.aborted) return;
      this.giveUp({ kind: 'error', message: asError(error).message });
    }
  }

  stop(): void {
    this.scan?.abort();
    this.scan = null;
    this.state.update((state) => ({ ...state, isScanning: false }));
  }

  private async listen(over: AbortSignal): Promise<void> {
    this.state.set({ isScanning: true, devices: [], problem: null });
    const timer = this.timing.setTimeout(() => this.stop(), LONGEST_SCAN_MS);
    over.addEventListener('abort', () => this.timing.clearTimeout(timer));
    const stop = await this.devices.scan(
      (device) => {
        if (!over.aborted) this.state.update((state) => ({ ...state, devices: withDevice(state.devices, device) }));
      },
      () => {
        if (!over.aborted) this.giveUp({ kind: 'broken-off' });
      },
    );
    if (over.aborted) await stop();
    else over.addEventListener('abort', () => void stop().catch(() => {}));
  }

  private giveUp(problem: ScanProblem): void {
    this.stop();
    this.state.update((state) => ({ ...state, problem }));
  }
}

/** The first report of a device stays, so that rows keep their places, unless a later one knows its name or service. */
function withDevice(devices: readonly BleDevice[], heard: BleDevice): readonly BleDevice[] {
  const known = devices.find(({ address }) => address === heard.address);
  if (!known) return [...devices, heard];
  const tellsMore = (known.name === '' && heard.name !== '') || (known.offers === '' && heard.offers !== '');
  return tellsMore ? devices.map((device) => (device === known ? heard : device)) : devices;
}

/** The channel's own device first, heard or not, then what looks like a TNC, then the nearest. */
export function rankBleDevices(
  heard: readonly BleDevice[],
  { bleAddress, bleName }: Pick<Channel, 'bleAddress' | 'bleName'>,
): readonly BleDevice[] {
  const isChosen = ({ address }: BleDevice) => address === bleAddress;
  const silent: BleDevice = { address: bleAddress, name: bleName, rssi: 0, hasKiss: false, offers: '' };
  const listed = bleAddress === '' || heard.some(isChosen) ? heard : [silent, ...heard];
  return listed.toSorted(
    (one, other) =>
      Number(isChosen(other)) - Number(isChosen(one)) ||
      Number(looksLikeBleTnc(other)) - Number(looksLikeBleTnc(one)) ||
      other.rssi - one.rssi,
  );
}
