/*
 * Keeps three lists that the back-end serves: social links, lookup sites for stations, and forum
 * links with common questions. Load takes over a stored answer and update asks for a new one; both
 * hand the raw answer to the subclass's adopt, which parses it and puts it to use. Social links
 * stay on their service, while the others are published through lookupSites, forumLinks and
 * commonQuestions. The parsers take an unknown value and check its fields one by one. Callers pass
 * in the time and learn from isStale when to update.
 */
import type { LinkList, LinkListsFeature, SocialLink, SocialLinks } from '../../engine/features/link-lists';
import { isRecord } from '../../foundation/json';
import { askBackEnd } from '../../foundation/remote/back-end';
import { type CommonQuestion, commonQuestions } from '../../foundation/remote/common-questions';
import { type ForumLinks, forumLinks } from '../../foundation/remote/forum-links';
import { trimmedText } from '../../foundation/state/stored-values';
import { isYoungerThan } from '../../foundation/time/stored-time';
import type { SettingsStore } from '../../storage';
import { type LookupSite, lookupSites } from './external-lookups';
import { DEFAULT_SOCIAL_LINKS } from './social-links';

const MAX_AGE_MS = 3_600_000;

/** A list that the back-end keeps. The last answer is kept as well, and read anew by every version of the app. */
abstract class ServedLinkList implements LinkList {
  private readonly settings: Pick<SettingsStore, 'getJson' | 'getNumber' | 'setJson'>;
  /**
   * Prefix of two stored keys, such as "socialLinks.raw" and "socialLinks.fetchedAt". Under
   * another name, the answer kept so far would no longer be found.
   */
  private readonly name: string;
  private readonly path: string;
  /**
   * Null until a stored time or an adopted answer gives one.
   */
  private fetchedAt: number | null = null;
  private updating = false;

  constructor(settings: Pick<SettingsStore, 'getJson' | 'getNumber' | 'setJson'>, name: string, path: string) {
    this.settings = settings;
    this.name = name;
    this.path = path;
  }

  /** Takes over the list of an answer; false where the answer has none. */
  protected abstract adopt(answer: unknown): boolean;

  async load(): Promise<void> {
    try {
      // A stored answer that this version can't parse leaves fetchedAt null as well, so its old
      // time can't make the built-in list look fresh.
      if (!this.adopt(await this.settings.getJson(`${this.name}.raw`, null))) return;
      this.fetchedAt = (await this.settings.getNumber(`${this.name}.fetchedAt`, 0)) || null;
    } catch {
      // What the app came with serves until the next answer.
    }
  }

  isStale(now: number): boolean {
    return !isYoungerThan(MAX_AGE_MS, this.fetchedAt, now);
  }

  async update(now: number): Promise<boolean> {
    // A call during a running update returns false without asking, so two answers can't overtake
    // each other. Nothing is awaited between this check and setting the flag.
    if (this.updating) return false;
    this.updating = true;
    try {
      const { ok, body } = await askBackEnd(this.path);
      if (!ok || !this.adopt(body)) return false;
      this.fetchedAt = now;
      // The answer is stored before its time. Should the second write fail, the new list is kept
      // with the old time and merely counts as older than it is.
      await this.settings.setJson(`${this.name}.raw`, body, now);
      await this.settings.setJson(`${this.name}.fetchedAt`, now, now);
      return true;
    } catch {
      // Somebody out in the field has no internet for days; the list stays as it is.
      return false;
    } finally {
      this.updating = false;
    }
  }
}

export class SocialLinksService extends ServedLinkList implements SocialLinks {
  links = DEFAULT_SOCIAL_LINKS;

  constructor(settings: SettingsStore) {
    super(settings, 'socialLinks', '/api/social-links');
  }

  protected adopt(answer: unknown): boolean {
    const links = parseSocialLinks(answer);
    // An unreadable answer keeps the present links, but an empty array is a readable list and
    // clears them.
    this.links = links ?? this.links;
    return links !== null;
  }
}

export class StationLookupsService extends ServedLinkList {
  constructor(settings: SettingsStore) {
    super(settings, 'stationLookups', '/api/station-lookups');
  }

  protected adopt(answer: unknown): boolean {
    const sites = parseStationLookups(answer);
    if (sites) lookupSites.publish(sites);
    return sites !== null;
  }
}

export class ForumLinksService extends ServedLinkList {
  constructor(settings: SettingsStore) {
    super(settings, 'forumLinks', '/api/forum-links');
  }

  protected adopt(answer: unknown): boolean {
    const links = parseForumLinks(answer);
    // Without a list of links, the questions in the same answer aren't looked at either. With
    // links but no questions, an empty list is published in place of the earlier questions.
    if (!links) return false;
    forumLinks.publish(links);
    commonQuestions.publish(parseCommonQuestions(answer));
    return true;
  }
}

export const LINK_LISTS: LinkListsFeature = {
  defaultSocialLinks: DEFAULT_SOCIAL_LINKS,
  socialLinks: (settings) => new SocialLinksService(settings),
  stationLookups: (settings) => new StationLookupsService(settings),
  forumLinks: (settings) => new ForumLinksService(settings),
};

// ---- Reading the answers. One entry that makes no sense doesn't spoil the others.

const MAX_SOCIAL_LINKS = 20;
const MAX_LOOKUP_SITES = 12;
const MAX_FORUM_PLACES = 200;
const MAX_QUESTIONS = 12;

const MAX_NAME = 64;
const MAX_ADDRESS = 512;
const MAX_QUESTION = 300;

const WEB_ADDRESS = /^https?:\/\/\S+$/i;
const SITE_ID = /^[a-z0-9-]{1,32}$/;
const FORUM_PLACE = /^[a-z0-9-]{1,64}$/;
/**
 * Lets "de", "pt-BR" and "zh-Hans" through, but not "DE" or "es-419".
 */
const LANGUAGE = /^[a-z]{2,3}(-[A-Za-z]{2,4})?$/;

export function parseSocialLinks(answer: unknown): readonly SocialLink[] | null {
  return readList(answer, 'links', MAX_SOCIAL_LINKS, (entry) => {
    const name = readName(entry.name);
    const url = readAddress(entry.url);
    return name !== null && url !== null ? { name, url } : null;
  });
}

export function parseStationLookups(answer: unknown): readonly LookupSite[] | null {
  const known = new Set<string>();
  return readList(answer, 'sites', MAX_LOOKUP_SITES, (entry) => {
    const id = readMatch(entry.id, SITE_ID);
    const name = readName(entry.name);
    const station = readTemplate(entry.station);
    // The first good entry with an id wins. The id is noted after the other fields have passed, so
    // a broken entry doesn't block a later one with the same id.
    if (id === null || known.has(id) || name === null || station === null) return null;
    known.add(id);
    // A page for objects is optional and becomes null, whereas a missing station page has already
    // dropped the site.
    return { id, name, station, object: readTemplate(entry.object), callsignsOnly: entry.callsignsOnly === true };
  });
}

export function parseForumLinks(answer: unknown): ForumLinks | null {
  const links = new Map<string, string>();
  const read = readList(answer, 'links', MAX_FORUM_PLACES, (entry) => {
    const place = readMatch(entry.place, FORUM_PLACE);
    const url = readAddress(entry.url);
    // The map that set returns only signals a kept entry, so that readList counts it towards the
    // limit. A repeated place gives null and the first address stays.
    return place !== null && url !== null && !links.has(place) ? links.set(place, url) : null;
  });
  // An empty array is truthy, so an empty list gives an empty map; null is left for an answer
  // without a list.
  return read && links;
}

export function parseCommonQuestions(answer: unknown): readonly CommonQuestion[] {
  const known = new Set<number>();
  const questions = readList(answer, 'questions', MAX_QUESTIONS, (entry) => {
    // 0 stands for whatever isn't an integer, and the check for id <= 0 then drops it.
    const id = Number.isInteger(entry.id) ? Number(entry.id) : 0;
    const text = cleanQuestion(entry.text);
    const url = readAddress(entry.url);
    if (id <= 0 || known.has(id) || text === null || url === null) return null;
    known.add(id);
    return { id, text, texts: readTranslations(entry.texts), url };
  });
  return questions ?? [];
}

/** The entries that `read` understands, up to the limit; null where the answer has no such list. */
function readList<Entry>(
  answer: unknown,
  key: string,
  limit: number,
  read: (entry: Record<string, unknown>) => Entry | null,
): readonly Entry[] | null {
  const list = isRecord(answer) ? answer[key] : null;
  if (!Array.isArray(list)) return null;
  const entries: Entry[] = [];
  for (const listed of list) {
    // Counts the kept entries, not the listed ones: with a limit of 12, 5 unreadable entries
    // followed by 13 good ones yield the first 12 good ones.
    if (entries.length === limit) break;
    const entry = isRecord(listed) ? read(listed) : null;
    if (entry !== null) entries.push(entry);
  }
  return entries;
}

function readTranslations(texts: unknown): ReadonlyMap<string, string> {
  const translations = new Map<string, string>();
  for (const [language, given] of Object.entries(isRecord(texts) ? texts : {})) {
    const text = cleanQuestion(given);
    if (LANGUAGE.test(language) && text !== null) translations.set(language, text);
  }
  return translations;
}

function readMatch(value: unknown, pattern: RegExp): string | null {
  return typeof value === 'string' && pattern.test(value) ? value : null;
}

function readAddress(value: unknown): string | null {
  const address = readMatch(typeof value === 'string' ? value.trim() : null, WEB_ADDRESS);
  return address !== null && address.length <= MAX_ADDRESS ? address : null;
}

/** The address of a page about one station or object, whose name it has to take somewhere. */
function readTemplate(value: unknown): string | null {
  // Not trimmed first, unlike in readAddress, so a space at either end makes the match fail.
  const template = readMatch(value, WEB_ADDRESS);
  return template !== null && template.length <= MAX_ADDRESS && /\{(call|base)\}/.test(template) ? template : null;
}

function readName(value: unknown): string | null {
  return trimmedText(value, MAX_NAME);
}

function cleanQuestion(value: unknown): string | null {
  // Line breaks and runs of spaces shrink to one space first, so they don't use up the 300
  // characters.
  return trimmedText(typeof value === 'string' ? value.replace(/\s+/g, ' ') : null, MAX_QUESTION);
}
