/*
 * Sends a position every 200 ms, either as NMEA text from gpsSecond() or as a pair of gpsd JSON
 * reports. start() begins the ticking once the server is up, and stop() ends it before the server
 * closes.
 */
import type { Socket } from 'node:net';
import { FakeTcpServer } from './fake-tcp-server';
import { gpsSecond } from './gps-sentences';

/** A GPS receiver that knows where it is: over TCP as gpsd shares it, or at a serial port with a cable. */
export class FakeGps extends FakeTcpServer {
  private readonly speaks: 'gpsd' | 'nmea';
  private ticking: ReturnType<typeof setInterval> | null = null;
  /**
   * Goes up by one every 200 ms and is handed only to gpsSecond(); the gpsd reports ignore it and
   * stay the same.
   */
  private second = 0;

  constructor(speaks: 'gpsd' | 'nmea') {
    super();
    this.speaks = speaks;
  }

  override async start(): Promise<void> {
    await super.start();
    this.ticking = setInterval(() => this.sendBytes(this.next()), 200);
  }

  override async stop(): Promise<void> {
    if (this.ticking) clearInterval(this.ticking);
    await super.stop();
  }

  protected welcome(socket: Socket): void {
    if (this.speaks === 'gpsd') socket.write('{"class":"VERSION","release":"3.25"}\r\n');
  }

  private next(): string {
    this.second++;
    if (this.speaks === 'nmea') return gpsSecond(this.second);
    const sky = { class: 'SKY', device: '/dev/ttyACM0', uSat: 11, hdop: 0.8 };
    const place = { lat: 48.145833, lon: 11.625, altMSL: 520, eph: 3.2 };
    const position = { class: 'TPV', device: '/dev/ttyACM0', mode: 3, time: '2026-12-26T12:00:00.000Z', ...place };
    return `${JSON.stringify(sky)}\r\n${JSON.stringify(position)}\r\n`;
  }
}
