/**
 * Plays a bot that takes text commands and gives back the lines it would send. A chase takes two
 * steps: `answer` with an `@` call notes who chases which host, and `hearPosition` then confirms
 * it and forgets the note. Stations that send HOST are kept apart from `onAir`, so they can't be
 * chased and don't appear in the CQ! list.
 */
export interface FakeOp {
  readonly grid: string;
  readonly minutesLeft: number;
  readonly qsos: number;
  readonly says: string;
}

/** The bot of the on-the-air programme. Its hosts confirm every chaser whose position it has heard. */
export class FakeOtaBot {
  readonly onAir = new Map<string, FakeOp>([
    ['N2CALL-7', { grid: 'JO40HC', minutesLeft: 42, qsos: 5, says: 'Thx for the chase! 73' }],
    ['N3CALL', { grid: 'JN48', minutesLeft: 8, qsos: 11, says: 'Good luck from the hill' }],
  ]);
  /** Who was asked for a position, and the host that each chases. */
  private readonly unplaced = new Map<string, string>();
  /**
   * Changes only what INFO! tells a station about itself.
   */
  private readonly hosting = new Set<string>();

  answer(command: string, from: string): readonly string[] {
    const [word = '', ...rest] = command.split(/\s+/);
    const host = rest[0]?.toUpperCase() ?? '';
    // Comes before the switch, because the call is part of the word itself.
    if (word.startsWith('@')) return this.call(word.slice(1).toUpperCase(), from);
    switch (word.toUpperCase()) {
      case 'CQ!': {
        const ops = [...this.onAir].map(([call, { grid, minutesLeft }]) => `${call} ${grid} ${minutesLeft}`);
        // With the two ops above this gives `CQ! 1/1 2 N2CALL-7 JO40HC 42 N3CALL JN48 8`. With
        // none, `trim` takes off the space after the 0.
        return [`CQ! 1/1 ${ops.length} ${ops.join(' ')}`.trim()];
      }
      case 'INFO!': {
        const op = this.onAir.get(host);
        if (op) return [`INFO! ${host} ${op.grid} ${op.minutesLeft} ${op.qsos}`];
        // A host that isn't in `onAir` is known only to itself; anybody else who asks gets NIL.
        return [this.hosting.has(from) && host === from ? `INFO! ${host} JO50 55 1` : `INFO! ${host} NIL`];
      }
      case 'BLAST':
        return [`Blast sent to ${this.onAir.size} stations`];
      case 'HOST':
        this.hosting.add(from);
        return [`${from} is on the air from JO50`, 'DE N4CALL-9 JO41 Hello from the car'];
      case 'QSL':
        return [`QSL sent to ${host}`];
      case 'STAY':
        return ['Off the air in 85 min, 1 chasing, 1 QSO, 4 points'];
      case 'TIME!':
        return ['TIME! 55 60'];
      case 'DONE':
        this.hosting.delete(from);
        return ['Op complete: 1 QSO, 4 pts, 0 unanswered'];
      default:
        return ['HOST, CQ or @callsign'];
    }
  }

  /** What follows once a chaser's position has come in. */
  hearPosition(from: string): readonly string[] {
    const host = this.unplaced.get(from);
    const op = this.onAir.get(host ?? '');
    // Forgotten even if the host has left the air meanwhile, so one position answers one call at
    // most.
    this.unplaced.delete(from);
    return op ? [`Now chasing ${host}`, `DE ${host} ${op.grid} QSL ${op.says}`] : [];
  }

  private call(host: string, from: string): readonly string[] {
    if (!this.onAir.has(host)) return [`${host} isn't on the air`];
    // A second call replaces the first, as a chaser waits for one host at a time. A refused call
    // leaves an earlier one standing.
    this.unplaced.set(from, host);
    return [`Send position report within 5 min to chase ${host}`];
  }
}
