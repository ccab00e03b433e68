import type { GattServices } from '../../links/bluetooth/gatt-link';

/** The Bluetooth LE of this computer, as links need it. Each system has it in its own way. */
export interface LowEnergy {
  startScan(): Promise<void>;
  stopScan(): Promise<void>;
  /** The devices that are heard at present. */
  heard(): Promise<readonly HeardDevice[]>;
  /** Fails also for a device that the system has to hear first. */
  connect(address: string, closed: () => void): Promise<ConnectedDevice>;
  stop(): void;
}

/** `lost` learns that what was opened is of no use any more. */
export type OpenLowEnergy = (lost: () => void) => Promise<LowEnergy>;

export interface HeardDevice {
  readonly address: string;
  /** Empty when it told none. */
  readonly name: string;
  /** In dBm. */
  readonly rssi: number;
  /** The services that it advertises, as full UUIDs in lower case. */
  readonly services: readonly string[];
  readonly companyId: number | null;
}

export interface ConnectedDevice extends Pick<HeardDevice, 'name' | 'companyId'> {
  readonly services: GattServices;
  /** The longest write that the connection takes; null where the system doesn't tell. */
  readonly maxWriteBytes: number | null;
  disconnect(): Promise<void>;
}
