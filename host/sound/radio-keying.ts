import { chosenPttPort } from '../../links/sound/audio-channel';
import type { Cm108Device } from '../../native/link-modules/api';
import { answered } from '../answered';
import { closeSerialPort, openSerialPort, setSignals } from '../commands/serial';
import { listSerialPorts } from '../serial-ports';
import { holdCm108Pin, listCm108Devices } from './cm108';

/** What makes the radio transmit. */
export interface RadioKeying {
  readonly kind: 'vox' | 'serial' | 'cm108';
  /** Completes when the line is set. */
  key(isOn: boolean): Promise<void>;
  /** The radio receives from now on. */
  release(): Promise<void>;
}

export type KeyingChoice =
  | { readonly kind: 'vox' }
  | {
      readonly kind: 'serial';
      readonly vendorId: number;
      readonly productId: number;
      readonly port: string;
      readonly line: 'rts' | 'dtr';
    }
  | { readonly kind: 'cm108'; readonly card: Omit<Cm108Device, 'name' | 'accessible'>; readonly pin: number };

const NOT_CONNECTED = 'The serial port that keys the radio is not connected.';

/**
 * Only a port or card that the system lists is opened. `longestMs` is more than any transmission takes; `lost` is told
 * when nothing can be transmitted any more.
 */
export async function openKeying(
  choice: KeyingChoice,
  longestMs: number,
  lost: (error: Error) => void,
): Promise<RadioKeying> {
  switch (choice.kind) {
    case 'vox':
      return { kind: 'vox', key: async () => {}, release: async () => {} };
    case 'serial':
      return keyBySerialLine(choice, lost);
    case 'cm108': {
      const card = await findCard(choice.card);
      const pin = await holdCm108Pin(card.path, choice.pin, longestMs);
      return { kind: 'cm108', key: pin.set, release: pin.release };
    }
  }
}

/** What has the radio of each open serial port receive. */
const serialRadios = new Set<() => Promise<void>>();

/** Ctrl-Z halts the host. A serial line that is up would stay so, and its radio transmit for as long. */
export function receiveWhileHalted(): void {
  process.once('SIGTSTP', async () => {
    await Promise.allSettled([...serialRadios].map((receive) => receive()));
    // With nobody listening any more, the system does what it always does.
    process.kill(process.pid, 'SIGTSTP');
    receiveWhileHalted();
  });
}

/** The system lowers both lines when the port closes, also when the host was killed. */
async function keyBySerialLine(
  choice: KeyingChoice & { readonly kind: 'serial' },
  lost: (error: Error) => void,
): Promise<RadioKeying> {
  const { vendorId, productId, line } = choice;
  if (vendorId === 0 && choice.port === '') {
    throw new Error('Choose the serial port that keys the radio in the settings of the channel.');
  }
  const listed = chosenPttPort(await listSerialPorts(), vendorId, productId, choice.port);
  if (!listed) throw new Error(NOT_CONNECTED);
  const port = await openSerialPort(listed.port, 9600);
  const key = (isOn: boolean) => answered(setSignals(port, line === 'dtr' && isOn, line === 'rts' && isOn));
  try {
    await key(false);
  } catch (error) {
    await closeSerialPort(port);
    throw error;
  }
  const receive = () => key(false);
  serialRadios.add(receive);
  // Only a port that is read tells when it is pulled out.
  port.resume().once('close', (error: Error | null) => {
    serialRadios.delete(receive);
    if (error) lost(new Error(NOT_CONNECTED));
  });
  return { kind: 'serial', key, release: () => answered(closeSerialPort(port)) };
}

async function findCard(chosen: Omit<Cm108Device, 'name' | 'accessible'>): Promise<Cm108Device> {
  const { vendorId, productId, path } = chosen;
  const listed = await listCm108Devices();
  const alike =
    vendorId > 0 ? listed.filter((card) => card.vendorId === vendorId && card.productId === productId) : listed;
  const card = alike.find((entry) => entry.path === path) ?? alike[0];
  if (!card) throw new Error('The sound card that keys the radio is not connected.');
  // With several and no choice, another radio might begin to transmit.
  if (vendorId <= 0 && listed.length > 1) {
    throw new Error('Several sound cards could key the radio. Choose one in the settings of the channel.');
  }
  if (!card.accessible)
    throw new Error(`This account may not use ${card.path}, by which the sound card keys the radio.`);
  return card;
}
