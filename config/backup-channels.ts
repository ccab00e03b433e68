import { dequal } from 'dequal';
import { isRecord } from '../foundation/json';
import { type Channel, channelById } from '../links/channel';
import { normalizeChannels } from '../links/stored-channels';
import type { BackupFile } from '../storage';
import { CONFIG_KEY } from './app-config';

/**
 * A backup without the links of the computer that made it. Its settings name channels, and here the same id may stand
 * for another link: those then name one that is gone, so that nothing is sent where the user doesn't want it.
 */
export function backupForChannels(backup: BackupFile, channels: readonly Channel[]): BackupFile {
  const settings = backup.settings?.[CONFIG_KEY];
  const stored = backup.device?.configFields?.[CONFIG_KEY]?.channels;
  if (!isRecord(settings) || stored === undefined) return backup;
  const theirs = normalizeChannels(stored);
  const others = new Set(channels.filter((own) => !isSameLink(own, channelById(theirs, own.id))).map(({ id }) => id));
  const renamed = JSON.stringify(settings, (_, value) => (others.has(value) ? `elsewhere:${value}` : value));
  return { ...backup, settings: { ...backup.settings, [CONFIG_KEY]: JSON.parse(renamed) } };
}

/** There is one APRS-IS. A radio may have got another name since, or other settings under the same name. */
function isSameLink(own: Channel, theirs: Channel | null): boolean {
  if (own.type !== theirs?.type) return false;
  const unnamed = (channel: Channel) => ({ ...channel, name: '', enabled: true });
  return own.type === 'aprs-is' || own.name === theirs.name || dequal(unnamed(own), unnamed(theirs));
}
