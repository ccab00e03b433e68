/*
 * Supplies the designs and fixed texts of share cards. refreshCardStyle asks the web site, checks
 * the answer with parseCardStyle and keeps it in a state file; cachedCardStyle reads that file
 * through the same check. DEFAULT_CARD_STYLE steps in when the file gives no usable style, and
 * fills in single texts that are missing.
 */
import { WEB_SITE } from '../../../foundation/build-settings';
import { isRecord } from '../../../foundation/json';
import { askBackEnd } from '../../../foundation/remote/back-end';
import { loadState, saveState } from '../../../foundation/state/state-file';
import { SITE_HOST } from '../site/programme-site';

/** The designs of share cards. New ones come from our web site. */
export interface OtaCardStyle {
  readonly schemaVersion: 1;
  readonly designs: readonly OtaCardDesign[];
  readonly footer: string;
  readonly tagline: string;
  readonly activity: string;
  readonly activityUrl: string;
}

export interface OtaCardDesign {
  readonly id: string;
  readonly name: string;
  readonly art: OtaCardArt;
  readonly ground: string;
  readonly ink: string;
  readonly accent: string;
}

type OtaCardArt =
  | { readonly kind: 'none' }
  | { readonly kind: 'bundled'; readonly key: OtaArtKey }
  | { readonly kind: 'url'; readonly url: string };

/**
 * The one list of bundled keys: OtaArtKey is derived from it, and readArt checks told keys against
 * it at run time.
 */
const OTA_ART_KEYS = [
  'antenna',
  'scene-summit',
  'scene-park',
  'scene-mobile',
  'scene-rooftop',
  'scene-backyard',
  'scene-winter',
] as const;
export type OtaArtKey = (typeof OTA_ART_KEYS)[number];

const DEFAULT_COLOURS = { ground: '#201e1d', ink: '#f8e3c2', accent: '#d17d0c' } as const;

/** Ships with the app, and stands until our web site has told another one. */
export const DEFAULT_CARD_STYLE: OtaCardStyle = {
  schemaVersion: 1,
  designs: [
    { id: 'scope', name: 'Scope', art: { kind: 'none' }, ...DEFAULT_COLOURS },
    ...(
      [
        ['antenna', 'Antenna', 'antenna'],
        ['summit', 'Summit', 'scene-summit'],
        ['park', 'Park', 'scene-park'],
        ['mobile', 'Mobile', 'scene-mobile'],
        ['rooftop', 'Rooftop', 'scene-rooftop'],
        ['backyard', 'Back yard', 'scene-backyard'],
        ['winter', 'Winter', 'scene-winter'],
      ] as const
    ).map(([id, name, key]) => ({ id, name, art: { kind: 'bundled', key }, ...DEFAULT_COLOURS }) as const),
  ],
  footer: WEB_SITE && `${WEB_SITE.replace(/^https?:\/\//i, '')}/ota`,
  tagline: 'QUILVANE',
  activity: 'Quorvik',
  activityUrl: SITE_HOST,
};

/** Null for what is no style of a version that this app knows. Designs that it can't draw are left out. */
function parseCardStyle(document: unknown): OtaCardStyle | null {
  // Another schemaVersion is refused as a whole rather than read in part.
  if (!isRecord(document) || document.schemaVersion !== 1 || !Array.isArray(document.designs)) return null;
  // A null from readDesign becomes an empty array, which flatMap drops, so one bad design doesn't
  // cost the others.
  const designs = document.designs.flatMap((design) => readDesign(design) ?? []);
  // A style without designs would leave nothing to choose from, so it counts as no style, and the
  // caller keeps what it had.
  if (designs.length === 0) return null;
  const text = (key: 'footer' | 'tagline' | 'activity' | 'activityUrl') => {
    const told = document[key];
    // Texts are trimmed, and a missing, blank or non-string one takes the default. A told '  Field
    // day ' becomes 'Field day', while '   ' gives way to the default.
    return (typeof told === 'string' && told.trim()) || DEFAULT_CARD_STYLE[key];
  };
  return {
    schemaVersion: 1,
    designs,
    footer: text('footer'),
    tagline: text('tagline'),
    activity: text('activity'),
    activityUrl: text('activityUrl'),
  };
}

function readDesign(value: unknown): OtaCardDesign | null {
  if (!isRecord(value)) return null;
  const { id, name, ground, ink, accent } = value;
  const art = readArt(value.art);
  // All or nothing: a design with a single bad colour or unknown art is dropped, not patched with
  // defaults.
  if (!isText(id) || !isText(name) || !art || !isColour(ground) || !isColour(ink) || !isColour(accent)) return null;
  return { id, name, art, ground, ink, accent };
}

function readArt(value: unknown): OtaCardArt | null {
  // Absent art is a valid choice and means a plain card; art that is there but unreadable returns
  // null and costs the design.
  if (value === undefined || value === null) return { kind: 'none' };
  if (!isRecord(value)) return null;
  const { kind, url } = value;
  if (kind === 'none') return { kind };
  // Going through find narrows the unknown value to OtaArtKey without a cast.
  const key = OTA_ART_KEYS.find((known) => known === value.key);
  if (kind === 'bundled' && key) return { kind, key };
  // Only https addresses pass; http or a bare path makes the art null.
  return kind === 'url' && typeof url === 'string' && url.startsWith('https://') ? { kind, url } : null;
}

function isText(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}

function isColour(value: unknown): value is string {
  // Exactly six hex digits after the #, so '#fff', 'red' and colours with alpha are refused.
  return typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value);
}

/** A design that is gone gives way to the first. */
export function designById({ designs }: OtaCardStyle, id: string | null): OtaCardDesign {
  // An id of null matches no design and so gets the first as well. The last fallback covers a
  // style with an empty list, so callers can count on a design.
  return designs.find((design) => design.id === id) ?? designs[0] ?? DEFAULT_CARD_STYLE.designs[0]!;
}

// ---- The newest style, kept for when there is no connection.

const STATE_FILE = 'ota-card-style.json';
const TIMEOUT_MS = 8000;

export function cachedCardStyle(): OtaCardStyle {
  return loadState(STATE_FILE, parseCardStyle) ?? DEFAULT_CARD_STYLE;
}

/**
 * Doesn't reject when the request fails: an error, a refused answer or an unusable body all end in
 * the cached style.
 */
export async function refreshCardStyle(): Promise<OtaCardStyle> {
  try {
    const { ok, body } = await askBackEnd('/api/ota-card', { base: WEB_SITE, timeoutMs: TIMEOUT_MS });
    const style = ok ? parseCardStyle(body) : null;
    if (!style) return cachedCardStyle();
    // Stores the body as it came, not the parsed style, because cachedCardStyle parses it again.
    // Designs dropped now thus stay in the file for a parser that can read them. Saving comes
    // after the check, so a bad answer never replaces a good file.
    saveState(STATE_FILE, body);
    return style;
  } catch {
    return cachedCardStyle();
  }
}
