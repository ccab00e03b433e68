/*
 * Makes an endless, repeatable stream of APRS lines, good and damaged, from simulated stations.
 * The exported functions run a Feed, which draws its stations once; for each packet it then picks
 * a kind and a station, moves the station if it travels, and encodes a line from its present
 * state. One seeded generator feeds the random choices, so an added, removed or reordered draw
 * changes what follows for the same seed. Stations keep their position, course and packet count
 * between packets.
 */
import {
  encodeAck,
  encodeBulletin,
  encodeMessage,
  encodeMicE,
  encodeObjectReport,
  encodePositionReport,
  formatAddressee,
  type MapSymbol,
  MIC_E_STATUSES,
  nextMessageId,
  utf8Encode,
} from '../core';

/** What a packet of the feed is made as. */
type TrafficKind = keyof typeof SHARES;

export interface TrafficPacket {
  readonly kind: TrafficKind;
  /** The TNC2 line as an APRS-IS server sends it, without its line end. */
  readonly line: string;
}

export interface TrafficOptions {
  /** How many stations send; 2,000 unless given. */
  readonly stations?: number;
  /** How many of them move, from 0 to 1; two out of five unless given. */
  readonly moving?: number;
  /** Where they are: within some 300 km of this place; near Frankfurt unless given. */
  readonly latitude?: number;
  readonly longitude?: number;
}

/** Numbers from 0 up to 1, the same ones for the same seed. */
export type Random = () => number;

/** Out of a thousand packets, roughly as a busy server sees them. */
const SHARES = {
  position: 300,
  compressed: 110,
  'mic-e': 160,
  weather: 110,
  telemetry: 70,
  object: 80,
  item: 10,
  message: 50,
  status: 50,
  nmea: 10,
  'third-party': 25,
  other: 10,
  broken: 15,
} as const;

/**
 * Each kind stands in the list as often as its share, so an even pick is a weighted one: 300 of
 * the 1000 entries are position, 15 are broken.
 */
const KINDS = (Object.keys(SHARES) as TrafficKind[]).flatMap((kind) => Array<TrafficKind>(SHARES[kind]).fill(kind));

/**
 * Table character first, then the code. newStation gives the first entry to moving stations, so
 * its place matters.
 */
const SYMBOLS: readonly MapSymbol[] = ['/>', '/-', '/k', '/[', '/#', '/&', '\\n', 'L#', 'S&'].map((symbol) => ({
  table: symbol[0]!,
  code: symbol[1]!,
}));
/**
 * newStation fills %1 from call numbers 0 to 49 and %2 from 50 to 99, so one path never names the
 * same digipeater twice.
 */
const PATHS = ['WIDE1-1,WIDE2-1', 'WIDE2-2', '%1*,WIDE2-1', '%1*,WIDE1*,%2*,WIDE2*', 'TCPIP*'] as const;
const COMMENTS = [
  '',
  'Monitoring 145.500 MHz',
  '/A=000528 mobile 73',
  '146.520MHz T088 +060 Club repeater',
  'Grüße aus dem Taunus !w7B!',
  'PHG5132/73 de the digi on the hill',
  '電圧 13.8V',
  'Solar powered, 12.6V 21C',
] as const;

/** An endless feed of packets, always the same one for the same seed. */
export function* traffic(seed: number, options: TrafficOptions = {}): Generator<TrafficPacket, never> {
  const feed = new Feed(seed, options);
  while (true) yield feed.next();
}

/** The first lines of the feed. */
export function trafficLines(seed: number, count: number, options?: TrafficOptions): string[] {
  const feed = traffic(seed, options);
  return Array.from({ length: count }, () => feed.next().value.line);
}

/**
 * The mulberry32 generator: each call advances a 32-bit state and scrambles it.
 */
export function seededRandom(seed: number): Random {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // The shift by 0 makes the result unsigned; divided by 2 ** 32 it stays under 1, which below()
    // needs to keep under its limit.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/**
 * Position and course change in move, packets in next; the rest stays as drawn.
 */
interface Station {
  readonly callsign: string;
  readonly symbol: MapSymbol;
  readonly path: string;
  readonly comment: string;
  readonly moves: boolean;
  latitude: number;
  longitude: number;
  course: number;
  packets: number;
}

class Feed {
  private readonly random: Random;
  private readonly stations: readonly Station[];
  private sent = 0;

  constructor(seed: number, options: TrafficOptions) {
    const { stations = 2000, moving = 0.4, latitude = 50.1, longitude = 8.7 } = options;
    // Must come before the stations, since newStation already draws from it.
    this.random = seededRandom(seed);
    this.stations = Array.from({ length: stations }, (_, index) => this.newStation(index, moving, latitude, longitude));
  }

  next(): TrafficPacket {
    this.sent++;
    const kind = this.pick(KINDS);
    const station = this.pick(this.stations);
    // Counted before the line is made, because message ids derive from this number. The inner
    // sender of a third-party packet is neither counted nor moved.
    station.packets++;
    if (station.moves) this.move(station);
    return { kind, line: this.line(kind, station) };
  }

  private line(kind: TrafficKind, station: Station): string {
    if (kind === 'broken') return this.brokenLine(station);
    const { destination, payload } = this.packet(kind, station);
    // pick takes one letter of the string, so the construct is qAR, qAO or qAC, followed by the
    // gate's call.
    return `${station.callsign}>${destination},${station.path},qA${this.pick('ROC')},${this.gate()}:${payload}`;
  }

  /**
   * Calls itself for third-party packets, but just with message or position, so it goes one level
   * deep.
   */
  private packet(kind: Exclude<TrafficKind, 'broken'>, station: Station): { destination: string; payload: string } {
    const { latitude, longitude, symbol, comment, course, moves } = station;
    const speed = moves ? this.below(70) : 0;
    // Spreading false adds nothing, so a station that stands has no courseSpeed at all.
    const place = { latitude, longitude, symbol, comment, ...(moves && { courseSpeed: { course, speed } }) };
    const to = (payload: string) => ({ destination: 'APRS', payload });
    switch (kind) {
      case 'position': {
        const report = encodePositionReport(place);
        // The timestamp needs another type character: @ replaces the first character of the
        // report.
        return to(this.random() < 0.3 ? `@${this.dayTime()}${report.slice(1)}` : report);
      }
      case 'compressed':
        // Drops what isn't printable ASCII: Grüße becomes Gre.
        return to(`!${this.compressedPosition(station, speed)}${comment.replace(/[^ -~]/g, '')}`);
      case 'mic-e': {
        const status = this.pick(MIC_E_STATUSES.slice(1));
        const report = encodeMicE({ ...place, status, speedKnots: speed, course, altitudeMetres: this.below(900) });
        return report ?? to('');
      }
      case 'weather': {
        const [direction, wind] = [this.digits(3, 360), this.digits(3, 30)];
        const air = `g${this.digits(3, 50)}t${this.digits(3, 90)}r000p${this.digits(3, 99)}P...h${this.digits(2, 99)}b10132`;
        // About one in ten has a time but no position: with the z cut off, 171430z makes
        // _06171430.
        if (this.random() < 0.1) return to(`_06${this.dayTime().slice(0, -1)}c${direction}s${wind}${air}`);
        // Encoded without a comment, so that the wind follows the position directly.
        const position = encodePositionReport({ latitude, longitude, symbol: { table: '/', code: '_' } });
        return to(`${position}${direction}/${wind}${air}WeatherBox`);
      }
      case 'telemetry':
        if (this.random() < 0.2) return to(this.telemetryDefinition(station));
        // Sequence 000 to 999, five readings, then eight bits: 5 is written 00000101.
        return to(`T#${this.digits(3, 1000)},${this.readings()},${this.below(256).toString(2).padStart(8, '0')}`);
      case 'object':
        return to(encodeObjectReport({ ...place, name: `OBJ ${this.below(400)}`, at: this.below(1e9) * 1000 }));
      case 'item':
        return to(`)AID${this.below(50)}!${encodePositionReport(place).slice(1)}`);
      case 'message':
        return to(this.message(station));
      case 'status':
        // An empty comment is falsy, so the fixed text takes its place.
        return to(`>${this.random() < 0.3 ? this.dayTime() : ''}${utf8Encode(comment) || 'On the air'}`);
      case 'nmea':
        return { destination: 'GPS', payload: this.nmeaSentence(station, speed) };
      case 'third-party': {
        const sender = this.pick(this.stations);
        const inner = this.packet(this.random() < 0.5 ? 'message' : 'position', sender);
        return to(`}${sender.callsign}>${inner.destination},TCPIP,${station.callsign}*:${inner.payload}`);
      }
      case 'other':
        return to(this.pick(['<IGATE,MSG_CNT=43,LOC_CNT=12', '?APRS?', '{Q1anything the sender likes']));
    }
  }

  private message(station: Station): string {
    const addressee = this.pick(this.stations).callsign;
    const messageId = nextMessageId(station.packets);
    // One draw decides everything: below 0.35 an ack (below 0.1 with true as the third argument),
    // then up to 0.5 a bulletin, up to 0.55 a query without an id, and from there a text, marked
    // reply-ack capable below 0.7.
    const kind = this.random();
    if (kind < 0.35) return encodeAck(addressee, messageId, kind < 0.1);
    if (kind < 0.5) return encodeBulletin(this.below(10), 'Net tonight at 19:30 local on the club repeater');
    if (kind < 0.55) return encodeMessage({ addressee, text: '?APRSP' });
    const text = this.pick(['Hello, are you on the repeater?', 'Danke für den Bericht, 73', 'QSL']);
    return encodeMessage({ addressee, text, messageId, replyAckCapable: kind < 0.7 });
  }

  /**
   * Addressed to the sending station itself, which is how APRS ties a definition to its telemetry.
   */
  private telemetryDefinition(station: Station): string {
    const definition = this.pick([
      'PARM.Battery,Solar,Temp,Rx,Tx,Door,Fan',
      'UNIT.V,mA,C,pkt,pkt,open,on',
      'EQNS.0,0.075,0,0,10,0,0,0.5,-40,0,1,0,0,1,0',
      'BITS.11111111,Hilltop digipeater',
    ]);
    return `:${formatAddressee(station.callsign)}:${definition}`;
  }

  private readings(): string {
    return Array.from({ length: 5 }, () => this.digits(3, 256)).join(',');
  }

  private compressedPosition({ latitude, longitude, symbol, course }: Station, speed: number): string {
    const table = /[0-9]/.test(symbol.table) ? '/' : symbol.table;
    // Scaled so that the whole range fits four base-91 digits: 380926 * 180 is 68566680, just
    // under 91 ** 4 = 68574961. The same holds for 190463 * 360.
    const y = base91(380926 * (90 - latitude), 4);
    const x = base91(190463 * (180 + longitude), 4);
    // Course 1 to 360 becomes 0 to 90, exactly what one digit holds. Speed is logarithmic: 0 gives
    // 0, 69 gives 55.
    const motion = base91(Math.floor(course / 4), 1) + base91(Math.log(speed + 1) / Math.log(1.08), 1);
    return `${table}${y}${x}${symbol.code}${motion}[`;
  }

  private nmeaSentence({ latitude, longitude, course }: Station, speed: number): string {
    // Degrees and minutes run together: 50.1 with width 2 gives 5006.000, 8.7 with width 3 gives
    // 00842.000.
    const field = (degrees: number, width: number) => {
      const minutes = (Math.abs(degrees) % 1) * 60;
      return String(Math.floor(Math.abs(degrees))).padStart(width, '0') + minutes.toFixed(3).padStart(6, '0');
    };
    const place = `${field(latitude, 2)},${latitude < 0 ? 'S' : 'N'},${field(longitude, 3)},${longitude < 0 ? 'W' : 'E'}`;
    const body = `GPRMC,12${this.digits(2, 60)}${this.digits(2, 60)},A,${place},${speed}.0,${course}.0,150626,,`;
    // The NMEA checksum: XOR of the characters between $ and *, written as two hex digits.
    let sum = 0;
    for (const character of body) sum ^= character.charCodeAt(0);
    return `$${body}*${sum.toString(16).toUpperCase().padStart(2, '0')}`;
  }

  /** What bad decoders, cut connections and home-made trackers put on the network. */
  private brokenLine(station: Station): string {
    // Drawn before the fault is chosen, even for faults that don't use it. Asking for a position
    // keeps line from coming back here.
    const line = this.line('position', station);
    switch (this.below(5)) {
      case 0:
        // The cut may fall at 0, which leaves an empty line.
        return line.slice(0, this.below(line.length));
      case 1: {
        const at = this.below(line.length);
        return line.slice(0, at) + String.fromCharCode(this.below(256)) + line.slice(at + 1);
      }
      case 2:
        // A string pattern replaces the first match alone, here the colon between header and
        // payload.
        return line.replace(':', ':\x00\xff');
      case 3:
        return `# server ${this.sent}`;
      default:
        return `${station.callsign}>APRS,${station.path}:T#MIC`;
    }
  }

  private newStation(index: number, moving: number, latitude: number, longitude: number): Station {
    // A chance for each station, so with 0.4 about two fifths move, not exactly that many.
    const moves = this.random() < moving;
    // Fields are drawn in the order written, so reordering them changes the feed. Stations start
    // within 2.5 degrees of latitude and 4 of longitude from the centre.
    return {
      callsign: callsignOf(index) + (this.random() < 0.7 ? `-${1 + this.below(15)}` : ''),
      symbol: moves ? SYMBOLS[0]! : this.pick(SYMBOLS),
      path: this.pick(PATHS)
        .replace('%1', callsignOf(this.below(50)))
        .replace('%2', callsignOf(50 + this.below(50))),
      comment: this.pick(COMMENTS),
      moves,
      latitude: latitude + (this.random() - 0.5) * 5,
      longitude: longitude + (this.random() - 0.5) * 8,
      course: 1 + this.below(360),
      packets: 0,
    };
  }

  private move(station: Station): void {
    // Turns by at most 20 degrees either way and stays within 1 to 360: from 10, a draw of 0 gives
    // 350 and one of 40 gives 30.
    station.course = 1 + ((station.course + this.below(41) + 339) % 360);
    // Course 360 is north, so the cosine goes to latitude and the sine to longitude.
    const angle = (station.course * Math.PI) / 180;
    station.latitude += Math.cos(angle) * 0.005;
    station.longitude += Math.sin(angle) * 0.008;
  }

  private gate(): string {
    return callsignOf(this.below(100));
  }

  /**
   * Takes an array, or a string for one of its characters. It must not be empty: the index would
   * be 0 and the ! would hide an undefined.
   */
  private pick<T extends string | readonly unknown[]>(choices: T): T[number] {
    return choices[this.below(choices.length)]!;
  }

  private below(limit: number): number {
    return Math.floor(this.random() * limit);
  }

  /**
   * Padding never shortens, so limit must not exceed 10 ** width: 7 with width 3 gives 007.
   */
  private digits(width: number, limit: number): string {
    return String(this.below(limit)).padStart(width, '0');
  }

  /** As it stands in packets: day, hour and minute. */
  private dayTime(): string {
    return `${10 + this.below(18)}${this.digits(2, 24)}${this.digits(2, 60)}z`;
  }
}

/** No country gives out calls that begin with Q, so the feed names nobody. */
function callsignOf(index: number): string {
  // Letters are base-26 digits of the index: 27 gives QA7ABB. The four letters alone tell 26 ** 4
  // = 456976 indexes apart.
  const letter = (place: number) => String.fromCharCode(65 + (Math.floor(index / 26 ** place) % 26));
  return `Q${letter(3)}${index % 10}${letter(2)}${letter(1)}${letter(0)}`;
}

function base91(value: number, width: number): string {
  let left = Math.floor(value);
  let digits = '';
  // Works from the lowest digit up, putting each new one in front: 100 with width 2 has the digits
  // 1 and 9. A value of 91 ** width or more loses its top digits.
  for (let i = 0; i < width; i++, left = Math.floor(left / 91)) digits = String.fromCharCode(33 + (left % 91)) + digits;
  return digits;
}
