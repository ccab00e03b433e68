import { nmeaSentence } from '../core';
import { DAY_MS } from '../foundation/time/durations';

// Garmin's older receivers speak a language of their own over USB: packets of a 12-byte head and data, all numbers with
// the lowest byte first. The names are those of Garmin's "Device Interface Specification".

const HEAD = 12;
/** None that a receiver sends comes near it. */
const LONGEST = 4096;
const APPLICATION = 20;
const PRODUCT_DATA = 255;
const PVT_DATA = 51;
const PVT_SIZE = 64;
/** The day from which receivers count. */
const FIRST_DAY = Date.UTC(1989, 11, 31);
const KNOT = 1852 / 3600;

/** What a computer says to a receiver: first that it is there. When that was answered, the rest. */
export const GARMIN_REQUESTS: readonly Uint8Array[] = [
  packet(0, 5), // Pid_Start_Session
  packet(20, 254), // Pid_Product_Rqst
  packet(20, 10, 49), // Pid_Command_Data: Cmnd_Start_Pvt_Data
];

type GarminSaying =
  { readonly kind: 'product'; readonly name: string } | { readonly kind: 'position'; readonly nmea: string };

/** Cuts what a receiver sends into packets and makes of them what the station understands. */
export class GarminReader {
  private pending = Buffer.alloc(0);

  push(bytes: Uint8Array): readonly GarminSaying[] {
    this.pending = Buffer.concat([this.pending, bytes]);
    const sayings: GarminSaying[] = [];
    while (this.pending.length >= HEAD) {
      const end = HEAD + this.pending.readUInt32LE(8);
      if (end > LONGEST) throw new Error('The receiver sends something else than packets.');
      if (this.pending.length < end) break;
      const saying = this.read(this.pending.subarray(0, end));
      if (saying) sayings.push(saying);
      this.pending = this.pending.subarray(end);
    }
    return sayings;
  }

  private read(packet: Buffer): GarminSaying | null {
    const data = packet.subarray(HEAD);
    if (packet[0] !== APPLICATION) return null;
    switch (packet.readUInt16LE(4)) {
      case PRODUCT_DATA:
        // Number and version of the model, then its name up to a zero.
        return { kind: 'product', name: data.toString('latin1', 4).split('\0', 1)[0] ?? '' };
      case PVT_DATA:
        return readPosition(data);
      default:
        return null;
    }
  }
}

/** Position, velocity and time, as a receiver with a serial port would tell them. */
function readPosition(data: Buffer): GarminSaying | null {
  if (data.length < PVT_SIZE) return null;
  const float = (at: number) => data.readFloatLE(at);
  const [altitude, error, errorUp, east, north, seaLevel] = [0, 8, 12, 42, 46, 54].map(float) as SixNumbers;
  const fix = data.readUInt16LE(16);
  const is3d = fix === 3 || fix === 5;
  const hasFix = is3d || fix === 2 || fix === 4;
  const leapSeconds = data.readInt16LE(58);
  const seconds = data.readDoubleLE(18) - leapSeconds;
  // Receivers stay a hair below the whole second.
  const time = new Date(Math.round((FIRST_DAY + data.readUInt32LE(60) * DAY_MS + seconds * 1000) / 100) * 100);
  if (Number.isNaN(time.getTime())) return null;
  const [, year, month, day, clock] = /^..(..)-(..)-(..)T(.*)Z$/.exec(time.toISOString()) ?? [];
  const timeOfDay = clock?.replaceAll(':', '');
  const place = hasFix
    ? `${angle(data.readDoubleLE(26), 2, 'N', 'S')},${angle(data.readDoubleLE(34), 3, 'E', 'W')}`
    : ',,,';
  const knots = (Math.hypot(east, north) / KNOT).toFixed(2);
  const course = (((Math.atan2(east, north) * 180) / Math.PI + 360) % 360).toFixed(1);
  // The error lies in the plane; the sentence wants it along two sides.
  const side = (error / Math.SQRT2).toFixed(2);
  const quality = hasFix ? (fix > 3 ? 2 : 1) : 0;
  const height = is3d ? (altitude + seaLevel).toFixed(1) : '';
  const sentences = [
    `GPGSA,A,${is3d ? 3 : hasFix ? 2 : 1}${','.repeat(15)}`,
    ...(hasFix ? [`GPGST,${timeOfDay},,,,,${side},${side},${errorUp.toFixed(2)}`] : []),
    `GPGGA,${timeOfDay},${place},${quality},,,${height},M,,M,,`,
    `GPRMC,${timeOfDay},${hasFix ? 'A' : 'V'},${place},${knots},${course},${day}${month}${year},,,`,
  ];
  return { kind: 'position', nmea: sentences.map((body) => `${nmeaSentence(body)}\r\n`).join('') };
}

type SixNumbers = [number, number, number, number, number, number];

/** Radians as degrees and minutes in one number, and the side of the equator or of Greenwich. */
function angle(radians: number, width: number, positive: string, negative: string): string {
  // In ten-thousandths of a minute, so that no minute is rounded up to 60.
  const total = Math.round(((Math.abs(radians) * 180) / Math.PI) * 600_000);
  const degrees = String(Math.floor(total / 600_000)).padStart(width, '0');
  const minutes = ((total % 600_000) / 10_000).toFixed(4).padStart(7, '0');
  return `${degrees}${minutes},${radians < 0 ? negative : positive}`;
}

function packet(type: number, id: number, command?: number): Uint8Array {
  const bytes = Buffer.alloc(command === undefined ? HEAD : HEAD + 2);
  bytes[0] = type;
  bytes.writeUInt16LE(id, 4);
  bytes.writeUInt32LE(bytes.length - HEAD, 8);
  if (command !== undefined) bytes.writeUInt16LE(command, HEAD);
  return bytes;
}
