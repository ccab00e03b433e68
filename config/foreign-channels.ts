import { dequal } from 'dequal';
import { isRecord } from '../foundation/json';
import { type Channel, channelById, defaultChannels } from '../links/channels/channel';
import { normalizeChannels } from '../links/channels/stored-channels';
import type { BackupFile } from '../storage';
import { CONFIG_KEY } from './app-config';

// Settings of another device name its links, and here the same id may stand for another one. Those then name one that
// is gone, so that nothing is sent where the user doesn't want it.

/** A backup without the links of the computer that made it. */
export function backupForChannels(backup: BackupFile, channels: readonly Channel[]): BackupFile {
  const settings = backup.settings?.[CONFIG_KEY];
  const stored = backup.device?.configFields?.[CONFIG_KEY]?.channels;
  if (!isRecord(settings) || stored === undefined) return backup;
  const renamed = withoutForeignChannels(settings, normalizeChannels(stored), channels);
  return { ...backup, settings: { ...backup.settings, [CONFIG_KEY]: renamed } };
}

interface Sendable {
  readonly id: string;
  readonly name: string;
  readonly sendVia: readonly string[];
}

/**
 * A list of another device, which doesn't tell what links it has. What is in the list here as well goes on over the
 * links that were chosen for it here, or two devices that follow each other would take them from each other in turn.
 */
export function overOwnChannels(sent: unknown, here: readonly Sendable[], channels: readonly Channel[]): unknown {
  const renamed = withoutForeignChannels(sent, defaultChannels(), channels);
  if (!Array.isArray(renamed)) return renamed;
  return renamed.map((entry: unknown) => {
    const known = isRecord(entry) && here.find(({ id, name }) => id === entry.id && name === entry.name);
    return known ? { ...entry, sendVia: known.sendVia } : entry;
  });
}

/** The fields that name links, one or several. */
const NAMES_LINKS = /^(sendVia|receiveVia|messageSendVia|channels|\w+ChannelIds?)$/;

function withoutForeignChannels<T>(settings: T, theirs: readonly Channel[], own: readonly Channel[]): T {
  const others = new Set(own.filter((link) => !isSameLink(link, channelById(theirs, link.id))).map(({ id }) => id));
  const renamed = (id: string) => (others.has(id) ? `elsewhere:${id}` : id);
  const read = (field: string, value: unknown) => {
    if (!NAMES_LINKS.test(field)) return value;
    return Array.isArray(value) ? value.map(renamed) : renamed(value as string);
  };
  return JSON.parse(JSON.stringify(settings, read));
}

/** There is one APRS-IS. A radio may have got another name since, or other settings under the same name. */
function isSameLink(own: Channel, theirs: Channel | null): boolean {
  if (own.type !== theirs?.type) return false;
  const unnamed = (channel: Channel) => ({ ...channel, name: '', enabled: true });
  return own.type === 'aprs-is' || own.name === theirs.name || dequal(unnamed(own), unnamed(theirs));
}
