/**
 * The phone's modules that reach radios, and its TCP client. A build may lack any of them, and an older one the
 * functions marked with "?". Each carries one link at a time; bytes cross as Base64.
 */
export interface LinkModules {
  readonly ble: BleModule | null;
  readonly btClassic: BtClassicModule | null;
  readonly usbSerial: UsbSerialModule | null;
  readonly audioModem: AudioModemModule | null;
  /** Null where it can't be loaded, as in the preview app. */
  readonly tcp: () => TcpClient | null;
  // These ask the user, unless the system already knows the answer or asks by itself.
  readonly requestMicrophone: () => Promise<boolean>;
  readonly requestPairedDevices: () => Promise<boolean>;
  /** To look for Bluetooth LE devices and connect to them. */
  readonly requestScan: () => Promise<boolean>;
}

export interface ModuleEvents<Events> {
  addListener<Name extends keyof Events & string>(
    name: Name,
    listener: (event: Events[Name]) => void,
  ): { remove(): void };
}

export interface LinkEvents {
  onData: { readonly data: string };
  onClose: { readonly reason: string };
}

export interface LinkModule<Events extends LinkEvents = LinkEvents> extends ModuleEvents<Events> {
  disconnect(): Promise<void>;
  write(data: string): Promise<void>;
  readLog?(): readonly string[];
}

/** A device that a scan heard. */
export interface BleDevice {
  readonly address: string;
  /** Empty when it told none. */
  readonly name: string;
  /** In dBm; 0 when not measured. */
  readonly rssi: number;
  /** It offers the KISS service. */
  readonly hasKiss: boolean;
  /** What it would carry, as far as it tells before it is connected. */
  readonly offers: '' | 'kiss' | 'text' | 'listen';
  /** The company in its advertisement. */
  readonly companyId?: number;
}

export interface BleEvents extends LinkEvents {
  onDevice: BleDevice;
  onScanFailed: { readonly code: number };
  onPairing: { readonly pairing: boolean };
  onVendorData: { readonly data: string };
}

export interface BleModule extends LinkModule<BleEvents> {
  isSupported(): boolean;
  isEnabled(): boolean;
  hasPermission(): boolean;
  needsLocationServices(): boolean;
  /** Completes when devices are being looked for. */
  startScan(): Promise<void>;
  stopScan(): unknown;
  /** Completes when the link is usable and answers the service in use: "text", "kiss-receive-only" or "kiss". */
  connect(address: string, mode: string): Promise<string>;
  connectNamed?(address: string, name: string, mode: string): Promise<string>;
  /** The largest write at the moment. */
  maxWriteBytes(): number;
  writeVendor?(message: string): Promise<void>;
  /** Negative when the device told none. */
  advertisedCompany?(): number;
}

export interface PairedBtDevice {
  readonly name: string;
  readonly address: string;
}

export interface BtClassicModule extends LinkModule {
  isEnabled(): boolean;
  hasPermission(): boolean;
  listPaired(): Promise<readonly PairedBtDevice[]>;
  connect(address: string): Promise<void>;
}

export interface UsbSerialDevice {
  /** The system's handle, by which permission is asked for. */
  readonly deviceId: number;
  readonly vendorId: number;
  readonly productId: number;
  readonly productName: string;
  readonly manufacturerName: string;
  readonly hasPermission: boolean;
  /** A computer's serial port that isn't USB, and so has no ids. */
  readonly port?: string;
  /** The computer's name for the port of a USB device. */
  readonly at?: string;
}

export interface UsbSerialModule extends LinkModule {
  isSupported(): boolean;
  listDevices(): Promise<readonly UsbSerialDevice[]>;
  requestPermission(deviceId: number): Promise<boolean>;
  connect(vendorId: number, productId: number, baudRate: number, dtr: boolean): Promise<void>;
}

/**
 * The module that turns packets, pictures and Morse code into sound and back. What it can do differs between builds:
 * whoever calls a function marked with "?" asks for it first.
 */
export interface AudioModemModule extends LinkModule<AudioModemEvents>, SstvModule {
  addListener: ModuleEvents<AudioModemEvents>['addListener'];
  hasPermission(): boolean;
  connect(options: Readonly<Record<string, unknown>>): Promise<void>;
  isConnected(): boolean;
  stats(): AudioModemStats;
  listDevices(): Promise<readonly AudioDevice[]>;
  listPttDevices?(): Promise<readonly Cm108Device[]>;
  requestPttPermission?(request: Cm108Device & { readonly ask: boolean }): Promise<boolean>;
  startCapture?(seconds: number): Promise<string>;

  savePictureToPhotos?(file: string, album: string, name: string, type: string): Promise<void>;
  shrinkPicture?(file: string, longestSide: number, quality: number): Promise<SmallerPicture>;
  saveToDownloads?(file: string, name: string, type: string): Promise<void>;
  openWithViewer?(file: string, type: string): Promise<boolean>;

  cwStart?(options: ModuleOptions): Promise<string>;
  cwStop?(): unknown;
  cwStats?(): CwStats;
  cwSendSeconds?(options: ModuleOptions): number;
  cwSend?(options: ModuleOptions): Promise<string>;
  cwStopSending?(): unknown;
}

/** The part of it that has to do with pictures, which the desktop host offers as well. */
export interface SstvModule extends ModuleEvents<SstvEvents> {
  sstvStart?(options: ModuleOptions): Promise<string>;
  sstvStop?(): unknown;
  sstvSetLockedMode?(mode: string): unknown;
  sstvStats?(): SstvStats;
  /** A phone has one speaker; a computer is told which output is meant. */
  sstvSetSpeaker?(on: boolean, gain: number, output?: SoundDevice): unknown;
  sstvSetSendSpeaker?(on: boolean, gain: number, output?: SoundDevice): unknown;
  sstvSaveToPhotos?(picture: string, album: string, name: string): Promise<void>;
  sstvSaveRecording?(recording: string, name: string): Promise<void>;
  sstvPlay?(recording: string): Promise<void>;
  sstvStopPlaying?(): unknown;
  sstvPlaybackPosition?(): number;
  sstvPickPicture?(source: 'camera' | 'photos'): Promise<string | null>;
  sstvMakePicture?(options: ModuleOptions): Promise<MadePicture | string>;
  sstvSendSeconds?(options: ModuleOptions): number | Promise<number>;
  sstvSend?(options: ModuleOptions): Promise<string>;
  sstvStopSending?(): unknown;
  sstvExportSound?(options: ModuleOptions, fileName: string): Promise<string>;
}

/** A sound device of a computer; one without an id is the system's own choice. */
export interface SoundDevice {
  readonly id: string;
  readonly name: string;
}

export type ModuleOptions = Readonly<Record<string, unknown>>;

/** What an older module doesn't count is absent. */
export interface AudioModemStats {
  readonly running: boolean;
  /** From 0 up. */
  readonly signalLevel: number;
  readonly framesDecoded: number;
  /** Frames that failed their check. */
  readonly fcsErrors: number;
  readonly framesRepaired: number;
  readonly framesFx25Corrected?: number;
  readonly inputProcessingOff: readonly string[];
  readonly channelBusy: boolean;
  /** The types of the devices that the sound really comes from and went to; 0 when not reported. */
  readonly inputRoute: number;
  readonly outputRoute: number;
  readonly burstsSent?: number;
  readonly fx25CheckBytes?: number;
  readonly pttKind?: string;
  readonly modemMode?: string;
  /** How far off tune the last HF packet was, in hertz; positive when high. */
  readonly lastOffsetHz?: number;
}

export interface AudioDevice {
  readonly id: number;
  readonly type: number;
  readonly productName: string;
  readonly isInput: boolean;
}

/** A USB sound card with a pin that can key a radio. */
export interface Cm108Device {
  readonly vendorId: number;
  readonly productId: number;
  readonly name: string;
  readonly path: string;
  /** The app may use it already. */
  readonly accessible?: boolean;
}

export interface SstvStats {
  readonly level: number;
}

export interface CwStats {
  readonly level: number;
  readonly markMsAgo: number | null;
  readonly pitchHz: number;
  readonly wpm: number;
  readonly pattern: string;
}

export interface SmallerPicture {
  readonly uri: string;
  readonly width: number;
  readonly height: number;
  readonly sourceWidth: number;
  readonly sourceHeight: number;
}

export interface MadePicture {
  readonly uri: string;
  readonly photoWidth: number;
  readonly photoHeight: number;
}

export interface AudioModemEvents extends LinkEvents, SstvEvents {
  onCwHeard: {
    readonly over: number;
    readonly text: string;
    readonly startedAt: number;
    readonly final: boolean;
    readonly pitchHz: number;
    readonly wpm: number;
  };
  onCwSendProgress: { readonly position: number };
  onCwSendFinished: {
    readonly result: 'sent' | 'stopped' | 'failed';
    readonly via: string;
    readonly position: number;
    readonly length: number;
    readonly reason: string;
  };
  onCwStopped: { readonly reason: string };
}

export interface SstvEvents {
  onSstvStarted: {
    readonly mode: string;
    /** The picture's header told the mode. */
    readonly fromVis: boolean;
    readonly height: number;
    readonly picture?: string;
    readonly mistuneHz?: number;
  };
  onSstvProgress: { readonly linesDone: number; readonly preview: string };
  onSstvFinished: {
    /** Empty when nothing was kept. */
    readonly uri: string;
    readonly mode: string;
    readonly width: number;
    readonly linesDone: number;
    readonly height: number;
    readonly finish: 'complete' | 'signal_lost' | 'interrupted';
    readonly fromVis: boolean;
    readonly slantPpm: number;
    readonly startedAt: number;
    readonly finishedAt: number;
  };
  onSstvRecording: {
    readonly picture: string;
    readonly recording: string;
    readonly bytes: number;
    readonly seconds?: number;
  };
  onSstvId: {
    readonly final: boolean;
    readonly text: string;
    /** It came after the picture, not before it. */
    readonly after: boolean;
    readonly pitchHz: number;
    readonly wpm: number;
    /** Empty when it belongs to no picture. */
    readonly picture: string;
  };
  onSstvPlayback: { readonly uri: string };
  onSstvSendProgress: { readonly linesSent: number; readonly height: number; readonly part: string };
  onSstvSendFinished: {
    /** "failed" is one of several. */
    readonly result: string;
    readonly mode: string;
    readonly linesSent: number;
    readonly height: number;
    readonly reason?: string;
  };
  onSstvStopped: { readonly reason: string };
  onSstvSpeaker: {
    readonly part: string;
    readonly state:
      | 'off'
      | 'starting'
      | 'playing'
      | 'microphone'
      | 'refused'
      | 'moved'
      | 'no-speaker'
      | 'failed'
      | 'on-speaker';
    readonly detail?: string;
    readonly route?: number;
  };
}

/** A TCP client with the sockets of Node.js. */
export interface TcpClient {
  createConnection(address: { readonly host: string; readonly port: number }, connected: () => void): TcpSocket;
}

interface TcpSocket {
  on(event: 'connect', listener: () => void): unknown;
  on(event: 'data', listener: (data: Uint8Array | string) => void): unknown;
  on(event: 'error', listener: (error: Error) => void): unknown;
  on(event: 'close', listener: () => void): unknown;
  write(data: string, encoding: 'base64'): unknown;
  pause(): unknown;
  resume(): unknown;
  destroy(): unknown;
}
