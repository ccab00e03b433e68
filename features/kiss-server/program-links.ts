/** A connected-mode link between a program and another station, as the KISS server sees it from its frames. */
export interface KissServerLink {
  /** The callsign on the program's side. */
  readonly ours: string;
  readonly theirs: string;
  /** Where the other station was heard last; null while only the program has sent. */
  readonly channelId: string | null;
  readonly since: number;
  readonly lastAt: number;
  readonly frames: number;
  readonly phase: 'calling' | 'up' | 'closing';
  readonly wasUp: boolean;
}

export type KissServerLinks = ReadonlyMap<string, KissServerLink>;

export interface LinkFrameEvent {
  /** By the uptime. */
  readonly at: number;
  readonly ours: string;
  readonly theirs: string;
  /** The type of the AX.25 frame. */
  readonly type: string;
  /** The radio channel that heard it; null for a frame that a program sent. */
  readonly heardOn: string | null;
}

export interface LinkChange {
  readonly kind: 'up' | 'down' | 'refused';
  readonly link: KissServerLink;
}

interface TrackedLinks {
  /** The same map when nothing happened, which spares screens the work of drawing it again. */
  readonly links: KissServerLinks;
  readonly change: LinkChange | null;
}

/** Programs often vanish without a word; a link that has been silent for so long is over. */
const KISS_SERVER_LINK_IDLE_MS = 900_000;

export function linkKey(ours: string, theirs: string): string {
  return `${ours}|${theirs}`;
}

export function trackLink(links: KissServerLinks, event: LinkFrameEvent): TrackedLinks {
  const key = linkKey(event.ours, event.theirs);
  const link = links.get(key);
  const keep = (next: KissServerLink, change: LinkChange['kind'] | null = null): TrackedLinks => ({
    links: new Map(links).set(key, next),
    change: change && { kind: change, link: next },
  });

  switch (event.type) {
    case 'SABM':
    case 'SABME':
      return { ...keep(opened(event, 'calling')), change: link?.wasUp ? { kind: 'down', link } : null };
    case 'I':
    case 'RR':
    case 'RNR':
    case 'REJ':
    case 'SREJ': {
      if (!link) return keep(opened(event, 'up'), 'up');
      const isCalling = link.phase === 'calling';
      const phase = isCalling ? 'up' : link.phase;
      return keep({ ...touched(link, event), phase, wasUp: true }, isCalling ? 'up' : null);
    }
  }

  if (!link) return { links, change: null };
  const next = touched(link, event);
  const end = (change: LinkChange['kind'] | null): TrackedLinks => ({
    links: without(links, [key]),
    change: change && { kind: change, link: next },
  });
  switch (event.type) {
    case 'UA':
      if (link.phase === 'closing') return end(link.wasUp ? 'down' : null);
      return keep({ ...next, phase: 'up', wasUp: true }, link.phase === 'calling' ? 'up' : null);
    case 'DISC':
      return keep({ ...next, phase: 'closing' });
    case 'DM':
      return end(link.wasUp ? 'down' : 'refused');
    default:
      return keep(next);
  }
}

export function expireLinks(
  links: KissServerLinks,
  now: number,
): { readonly links: KissServerLinks; readonly gone: readonly KissServerLink[] } {
  const silent = [...links].filter(([, { lastAt }]) => now - lastAt > KISS_SERVER_LINK_IDLE_MS);
  if (silent.length === 0) return { links, gone: [] };
  return {
    links: without(
      links,
      silent.map(([key]) => key),
    ),
    gone: silent.map(([, link]) => link),
  };
}

function opened({ at, ours, theirs, heardOn }: LinkFrameEvent, phase: 'calling' | 'up'): KissServerLink {
  return { ours, theirs, channelId: heardOn, since: at, lastAt: at, frames: 1, phase, wasUp: phase === 'up' };
}

function touched(link: KissServerLink, { at, heardOn }: LinkFrameEvent): KissServerLink {
  return { ...link, lastAt: at, frames: link.frames + 1, channelId: heardOn ?? link.channelId };
}

function without(links: KissServerLinks, keys: readonly string[]): KissServerLinks {
  return new Map([...links].filter(([key]) => !keys.includes(key)));
}
