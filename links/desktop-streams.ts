// What the desktop host opens for the station: serial ports, TCP connections and the audio modem.
export * from './desktop-modem';
export * from './desktop-serial';
export * from './desktop-serial-port';
export * from './desktop-tcp';
