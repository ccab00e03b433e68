/*
 * Follows connected-mode links from frame to frame and writes a log line when one comes up, is
 * refused or ends. The map of links is replaced, not edited: a frame first drops the links that
 * have been silent too long, then trackLink works on what is left. Ends by silence, by a frame or
 * by the caller all go through one method that words the line.
 */
import { wholeMinutes } from './program';
import {
  expireLinks,
  type KissServerLink,
  type KissServerLinks,
  type LinkChange,
  type LinkFrameEvent,
  linkKey,
  trackLink,
} from './program-links';

interface ProgramSessionsDeps {
  readonly note: (text: string) => void;
  readonly channelName: (id: string) => string;
}

/** The connected-mode sessions of the programs, as their frames tell of them. */
export class ProgramSessions {
  private readonly deps: ProgramSessionsDeps;
  private links: KissServerLinks = new Map();

  constructor(deps: ProgramSessionsDeps) {
    this.deps = deps;
  }

  get(ours: string, theirs: string): KissServerLink | undefined {
    return this.links.get(linkKey(ours, theirs));
  }

  /**
   * The shortened map is not stored and no end is noted here: track does both at its next frame.
   */
  current(now: number): readonly KissServerLink[] {
    return [...expireLinks(this.links, now).links.values()];
  }

  /** True where a session has begun or ended. */
  track(event: LinkFrameEvent): boolean {
    const expired = expireLinks(this.links, event.at);
    for (const link of expired.gone) this.noteEnd(link, 'nothing was heard either way for 15 minutes');
    const { links, change } = trackLink(expired.links, event);
    this.links = links;
    if (change) this.noteLinkChange(change);
    return change !== null;
  }

  /** Ends the sessions of these callsigns. */
  endLinks(isOver: (ours: string) => boolean, reason: string): void {
    // Picked before the map is replaced, since afterwards these links could no longer be found in
    // it.
    const over = [...this.links].filter(([, { ours }]) => isOver(ours));
    this.links = new Map([...this.links].filter(([, { ours }]) => !isOver(ours)));
    for (const [, link] of over) this.noteEnd(link, reason);
  }

  private noteLinkChange({ kind, link }: LinkChange): void {
    const { ours, theirs, channelId } = link;
    if (kind === 'down') this.noteEnd(link);
    else if (kind === 'refused') this.deps.note(`${theirs} refused the connection from ${ours} (DM)`);
    else
      this.deps.note(`${ours} is connected to ${theirs}${channelId ? ` on ${this.deps.channelName(channelId)}` : ''}`);
  }

  private noteEnd({ ours, theirs, since, lastAt, frames, wasUp }: KissServerLink, reason?: string): void {
    // A link that was never up gets no line about its end.
    if (!wasUp) return;
    const why = reason ? ` (${reason})` : '';
    // Counts up to lastAt, not to the moment of expiry: 150 s between the two is 2.5, which rounds
    // to 3 min.
    const lasted = `after ${wholeMinutes(since, lastAt)} min and ${frames} frames`;
    this.deps.note(`${ours} and ${theirs} are no longer connected${why}, ${lasted}`);
  }
}
