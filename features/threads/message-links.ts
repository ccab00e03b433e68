import { FORUM_ORIGIN, OWN_SITES } from '../../foundation/build-settings';

export type MessageTextPiece =
  | { readonly kind: 'text'; readonly text: string }
  | { readonly kind: 'link'; readonly text: string; readonly url: string };

/** Addresses without "http://" count as links when they end in one of these. */
const TOP_LEVEL_DOMAINS: ReadonlySet<string> = new Set(
  (
    'com net org edu gov mil info io app dev radio tv co fi to uk de fr es ca us au nz mx br jp nl se dk ch pl pt ie ' +
    'za in ar cl'
  ).split(' '),
);

/** Our own sites are known by name, whatever they end in. */
const OUR_DOMAINS: readonly string[] = [FORUM_ORIGIN.replace(/^https?:\/\//, ''), ...OWN_SITES].filter(Boolean);

// Everybody on the air can write what is searched here, so no pattern may take long: none repeats what repeats itself.
const LINK_START = /(?<![^\s([<"'])[a-z0-9]/gi;
const WEB_ADDRESS = /(?:https?:\/\/|www\.)[^\s<>"']+/iy;
const DOMAIN = /[a-z0-9.-]+/iy;
const PATH = /\/[^\s<>"']*/y;

const LABEL = /^[a-z0-9](?:[a-z0-9-]*[a-z0-9])?$/;
const NO_LINK = /^(?:https?:\/\/|www\.?)?$/i;

/** The web addresses in a message, and the words between them. The texts of all pieces make up the message again. */
export function splitMessageLinks(text: string, ourDomains = OUR_DOMAINS): readonly MessageTextPiece[] {
  const pieces: MessageTextPiece[] = [];
  let end = 0;
  for (const { index } of text.matchAll(LINK_START)) {
    if (index < end) continue;
    const link = withoutPunctuation(matchAt(WEB_ADDRESS, text, index) || domainAt(text, index, ourDomains));
    if (NO_LINK.test(link)) continue;
    if (index > end) pieces.push({ kind: 'text', text: text.slice(end, index) });
    pieces.push({ kind: 'link', text: link, url: /^https?:\/\//i.test(link) ? link : `https://${link}` });
    end = index + link.length;
  }
  if (end < text.length) pieces.push({ kind: 'text', text: text.slice(end) });
  return pieces;
}

/** A domain that is written alone, with the path after it. Empty where there is none. */
function domainAt(text: string, start: number, ourDomains: readonly string[]): string {
  const labels = matchAt(DOMAIN, text, start).toLowerCase().split('.');
  const broken = labels.findIndex((label) => !LABEL.test(label));
  const valid = broken < 0 ? labels : labels.slice(0, broken);
  const isOurs = ourDomains.some((domain) => `.${valid.join('.')}`.endsWith(`.${domain}`));
  const last = isOurs ? valid.length - 1 : valid.findLastIndex((label) => TOP_LEVEL_DOMAINS.has(label));
  if (last < 1) return '';
  const end = start + valid.slice(0, last + 1).join('.').length;
  return text.slice(start, end) + matchAt(PATH, text, end);
}

/** What ends the sentence doesn't belong to the address, nor does a bracket that was opened before it. */
function withoutPunctuation(address: string): string {
  let unopened = count(address, ')') - count(address, '(');
  let end = address.length;
  while (end > 0) {
    const last = address[end - 1]!;
    if (last === ')' && unopened > 0) unopened--;
    else if (!'.,;:!?\'"'.includes(last)) break;
    end--;
  }
  return address.slice(0, end);
}

function count(text: string, character: string): number {
  return text.split(character).length - 1;
}

function matchAt(pattern: RegExp, text: string, index: number): string {
  pattern.lastIndex = index;
  return pattern.exec(text)?.[0] ?? '';
}
