// The build names every script of the page after its content: "/_expo/static/js/web/entry-4f1c….js". So a page runs the newest
// build exactly when the site's document names the scripts that it runs.

/** The folder below the page's own address in which the build puts them. */
const WEB_SCRIPT_FOLDER = '/_expo/static/js/web/';

const SCRIPT = /^([^/?#]+)-([0-9a-f]{8,})\.js(?=[?#]|$)/;
const SCRIPT_TAG = /<script\b[^>]*/gi;
const SOURCE = /\ssrc\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/i;

/** A script that runs, and the one that the site names in its place. */
export interface NewerBundle {
  readonly running: string;
  readonly found: string;
}

/** The file name in an address, null where that is no such script. */
export function bundleName(address: string): string | null {
  const start = address.indexOf(WEB_SCRIPT_FOLDER);
  return start < 0 ? null : (SCRIPT.exec(address.slice(start + WEB_SCRIPT_FOLDER.length))?.[0] ?? null);
}

export function bundlesOf(addresses: readonly string[]): readonly string[] {
  return [...new Set(addresses.map(bundleName))].filter((name) => name !== null);
}

/** The scripts that a document loads. */
export function pageBundles(document: string): readonly string[] {
  const tags = document.match(SCRIPT_TAG) ?? [];
  return bundlesOf(tags.map((tag) => SOURCE.exec(tag)?.slice(1).find(Boolean) ?? ''));
}

/** Where the page lies to which a script belongs. */
export function pageOf(address: string): string | null {
  return bundleName(address) === null ? null : `${address.slice(0, address.indexOf(WEB_SCRIPT_FOLDER))}/`;
}

export function newerBundle(running: readonly string[], site: readonly string[]): NewerBundle | null {
  const [first] = running;
  const found = site.find((name) => !running.includes(name));
  return first !== undefined && found !== undefined ? { running: counterpart(running, found) ?? first, found } : null;
}

/** The script that differs from another one only in its content. */
export function counterpart(names: readonly string[], other: string): string | undefined {
  const stemOf = (name: string) => SCRIPT.exec(name)?.[1];
  return names.find((name) => stemOf(name) === stemOf(other));
}

/** Enough of a script's name to tell it from others in the log. */
export function shortHash(name: string): string {
  return SCRIPT.exec(name)?.[2]?.slice(0, 8) ?? name;
}
