import { invoke, isDesktop } from '../../foundation/desktop';
import { noteApp } from '../../foundation/logs/app-log';
import { linkOpener } from '../../native/link-opener';

const SYSTEM_ADDRESS = /^(https?:\/\/|mailto:)/i;

/** Opens a web or mail address outside the app. Always resolves: a failure goes to the log. */
export async function openExternal(address: string): Promise<void> {
  try {
    if (isDesktop() && opensInSystem(address)) await invoke('plugin:opener|open_url', { url: address });
    else await linkOpener.open(address);
  } catch (error) {
    const site = linkSite(address);
    const reason = error instanceof Error ? error.message : String(error);
    noteApp('app', `link not opened: ${site}: ${address ? reason.replaceAll(address, site) : reason}`);
  }
}

export function opensInSystem(address: string): boolean {
  return SYSTEM_ADDRESS.test(address);
}

/** The part of an address that the log may hold: people's searches and names are in the rest. */
export function linkSite(address: string): string {
  if (/^mailto:/i.test(address)) return 'mailto';
  try {
    const { protocol, host } = new URL(address);
    return `${protocol}//${host}`;
  } catch {
    return 'an unreadable address';
  }
}
