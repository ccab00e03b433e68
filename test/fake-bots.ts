/*
 * Watches the packets that reach a fake APRS-IS server and answers the messages meant for the bots
 * in its table. A timer hands new packets to take(), which splits a message into sender, bot, text
 * and number, acknowledges it and passes the text to the bot's function; what that returns goes
 * out through say(). The mailbox bot keeps its state here in held and reading, others in objects
 * of their own, and the rest reply from fixed text. The timer runs from the constructor until
 * stop().
 */
import type { FakeAprsIs } from './fake-aprs-is';
import { FakeGroupServer } from './fake-group-server';
import { FakeOtaBot } from './fake-ota-bot';
import { FakeWinlink } from './fake-winlink';

const LOOK_EVERY_MS = 100;

/** What a bot says to a command, a message each. */
type Answers = (command: string, from: string) => readonly string[];

/** A number that a station has seen before would be a copy to it. */
let said = 0;

/** Bots on a fake APRS-IS server, which answer as the real ones do. */
export class FakeBots {
  /** Messages that QRX holds for the station, newest first. */
  readonly held = [
    { from: 'N2CALL-7', text: 'Summit moved to 19:30, bring the spare battery' },
    { from: 'N3CALL', text: 'Net control is yours on Tuesday' },
    { from: 'N2CALL-7', text: 'Are you on the hill?' },
  ];
  readonly winlink = new FakeWinlink();
  readonly ota = new FakeOtaBot();
  readonly groups = new FakeGroupServer();
  private reading = 0;
  private readonly server: FakeAprsIs;
  private readonly timer: ReturnType<typeof setInterval>;
  private read: number;
  private readonly bots: ReadonlyMap<string, Answers> = new Map<string, Answers>([
    ['REPEAT', repeatersNear],
    ['WXNOW', weatherNear],
    ['WHO-IS', holderOf],
    ['ANSRVR', (command, from) => this.groups.answer(command, from)],
    ['QRX', (command, from) => this.mailbox(command, from)],
    ['OTA', (command, from) => this.ota.answer(command, from)],
    ['APSPOT', spotGateway],
    ['SOTA', summitGateway],
    ['WLNK', (command, from) => this.winlink.answer(command, from)],
    ['WLNK-1', (command, from) => this.winlink.answer(command, from)],
  ]);

  constructor(server: FakeAprsIs) {
    this.server = server;
    // Packets that came before the bots are skipped.
    this.read = server.packets.length;
    this.timer = setInterval(() => {
      for (; this.read < server.packets.length; this.read++) this.take(server.packets[this.read]!);
    }, LOOK_EVERY_MS);
  }

  stop(): void {
    clearInterval(this.timer);
  }

  say(from: string, to: string, text: string, tocall = 'APRS'): void {
    // An ack goes without a number, since a numbered message asks for an ack itself.
    const number = text.startsWith('ack') ? '' : `{${++said}`;
    this.server.say(`${from}>${tocall},TCPIP*,qAC,T2FAKE::${to.padEnd(9)}:${text}${number}`);
  }

  private take(packet: string): void {
    // Finds positions only: a message has a second colon where the type character would stand.
    const [, placed] = /^([^>]+)>[^:]*:[!=/@]/.exec(packet) ?? [];
    for (const answer of placed ? this.ota.hearPosition(placed) : []) this.say('OTA', placed!, answer);
    // From 'N1CALL>APRS::WXNOW    :n 2{5' come N1CALL, WXNOW with its spaces, 'n 2' and 5. A
    // packet of another kind leaves the defaults, and no bot is found for it.
    const [, from = '', to = '', text = '', id] = /^([^>]+)>[^:]*::(.{9}):(.*?)(?:\{(\w+)\}?)?$/.exec(packet) ?? [];
    const bot = to.trim();
    const answers = this.bots.get(bot);
    // An ack ends an exchange, so it gets neither an ack nor an answer.
    if (!answers || /^ack/.test(text)) return;
    if (id) this.say(bot, from, `ack${id}`);
    for (const answer of answers(text.trim(), from)) this.say(bot, from, answer);
  }

  private mailbox(command: string, to: string): readonly string[] {
    const { held } = this;
    const stations = new Set(held.map(({ from }) => from)).size;
    const show = () => {
      const message = held[this.reading];
      if (!message) return ['No more msgs. Send I to replay.'];
      const header = `Msg ${this.reading + 1}/${held.length} from ${message.from} to ${to} 2026-05-04 18:30 msg to follow`;
      return [header, message.text];
    };
    switch (command.toUpperCase()) {
      case 'REG':
        return [
          `Registered ${to.split('-')[0]}. Msgs will be held.`,
          `QRX: ${held.length} msgs from ${stations} stns. Send I`,
        ];
      case 'UNREG':
        return [`Unregistered ${to.split('-')[0]}. Data deleted.`];
      case 'I':
        this.reading = 0;
        return [
          held.length === 0 ? 'No msgs waiting.' : `${held.length} msgs from ${stations} stns. Newest first. Send R`,
        ];
      case 'R':
        return show();
      case 'N':
        this.reading++;
        return show();
      case 'D':
        // The next older message moves into this place, so R shows it without N.
        held.splice(this.reading, 1);
        return [`Deleted. ${held.length} msgs left.`];
      case 'CLR':
        held.length = 0;
        return ['All msgs cleared.'];
      case 'RLY ALL': {
        // Empties the mailbox and keeps what was in it, newest first; say() then sends each
        // message under its own sender's name.
        const relayed = held.splice(0);
        for (const { from, text } of relayed) this.say(from, to, text, 'APQRX');
        return [relayed.length === 0 ? 'No msgs to relay.' : `Relayed ${relayed.length} msgs.`];
      }
      default:
        return ['I R N D CLR RLY REG UNREG'];
    }
  }
}

function repeatersNear(command: string): readonly string[] {
  // 'n 2' gives two repeaters and 'n 9' all five; without a number it is three.
  const [, count] = /^n\s*(\d+)?/i.exec(command) ?? [];
  if (command === 'ping') return ['Pong 18:05:12'];
  return [
    'N1RPT 146.940 -0.600 T100.0 3.2 mi NE',
    'N4RPT-1 147.120 +0.600 Toff 7.8 mi SW',
    '145.390 -0.600 T88.5 12.4 mi NNE',
    'W2RPT 146.610 -0.600 T151.4 18.0 mi E',
    'K5RPT 146.820 -0.600 T123.0 21.7 mi WSW',
  ].slice(0, Number(count ?? 3));
}

function weatherNear(command: string): readonly string[] {
  // A report is two messages, and the count is taken before they are flattened: 'n 2' answers with
  // four.
  const [, count] = /^n\s*(\d+)?/i.exec(command) ?? [];
  return [
    ['N1WX 06/14 18:05 4.1 mi SW 72.5F 65% 1013.2 mb', 'N1WX Wind 270@5 Rain1h 0.00 Rain24h 0.12'],
    ['EW2345 06/14 18:00 6.3 mi N 71.0F 68% 1013.5 mb', 'EW2345 Wind 250@3 Rain1h 0.00 Rain24h 0.08'],
    ['N3WX-13 06/14 17:58 9.9 mi E 70.2F 70% 1012.9 mb', 'N3WX-13 Wind 265@7 Rain1h 0.00 Rain24h 0.21'],
  ]
    .slice(0, Number(count ?? 1))
    .flat();
}

function holderOf(command: string): readonly string[] {
  // 'f N1CALL' gets the address in three messages, 'N1CALL' alone a single line.
  const [, full, callsign = ''] = /^(f\s+)?(\S+)$/i.exec(command) ?? [];
  const call = callsign.toUpperCase();
  if (call === 'N0NE') return [`${call} not found`];
  if (!full) return [`${call}: E/Alex Sample/CA/United States`];
  return [`${call}: Alex Sample/E`, '12 High St', 'Anytown CA United States'];
}

function spotGateway(command: string, from: string): readonly string[] {
  // 'spots POTA CW' makes CW the filter, and only the line that ends with it stays; a word there
  // that doesn't begin with a capital filters nothing.
  const [word, program = 'POTA', second = ''] = command.split(/\s+/);
  if (word === '!') {
    const isTest = command.endsWith('APTEST');
    const posted = `Successfully ${isTest ? 'test ' : ''}spotted for ${from} to ${program}`;
    return program === 'POTA' ? [posted, `ERRPNP: ${from} NOT IN DB`] : [posted];
  }
  if (word !== 'spots') return ['! PROGRAM REF FREQ MODE COMMENT'];
  return [
    'SPOT 1: N2CALL-7 | US-2178 | 14285 | SSB',
    'SPOT 2: N3CALL | US-0672 | 7032 | CW',
    'SPOT 3: N4CALL | CA-0012 | 14074 | FT8',
  ].filter((line) => !/^[A-Z]/.test(second) || line.endsWith(second));
}

function summitGateway(command: string): readonly string[] {
  if (command.startsWith('/spots')) return ['26-Dec-26 10:15z N1CALL/P on W4G/HC-001 14.285MHz SSB'];
  return [`Spotted: ${command}`];
}
