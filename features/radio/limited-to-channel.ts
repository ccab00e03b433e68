/*
 * Lists the titles of the features that would stop if one channel were removed. Each feature's
 * channel ids are checked against the channels that would be left, and groups and saved packets
 * also bring the names of the entries concerned.
 */
import type { AppConfig } from '../../config/app-config';
import type { Translate } from '../../foundation/i18n-provider';
import { removeChannel } from '../../links/channel';
import { namesOnlyGone } from '../../links/channel-ids';

interface Limited {
  readonly name: string;
  readonly sendVia: readonly string[];
}

/** What would stop without this channel, since the user has limited it to this one. Beacons are not among it. */
export function limitedToChannel(id: string, config: AppConfig, t: Translate): readonly string[] {
  const { channels, messageSendVia, messageGroups, savedPackets, kissServer, digipeater, igate } = config;
  const left = removeChannel(channels, id);
  // An empty list never includes the id, so it doesn't count as stopped.
  const stops = (ids: readonly string[]) => ids.includes(id) && namesOnlyGone(ids, left);
  const stopped = (title: string, all: readonly Limited[]) => {
    const names = all.filter(({ sendVia }) => stops(sendVia)).map(({ name }) => name);
    // Without names this is false, which the last filter drops; with two it reads "Title (A, B)".
    return names.length > 0 && `${title} (${names.join(', ')})`;
  };
  // A rule's two lists are tested apart, so losing either end is enough.
  const rules = digipeater.rules.flatMap(({ fromChannelIds, toChannelIds }) => [fromChannelIds, toChannelIds]);
  return [
    stops(messageSendVia) && t('messagesSettings.title'),
    stopped(t('messageGroups.list.title'), messageGroups),
    stopped(
      t('composer.section.saved'),
      savedPackets.map((packet) => ({ ...packet, name: packet.name || packet.payload })),
    ),
    stops(kissServer.channels) && t('kissServer.title'),
    rules.some(stops) && t('digipeater.title'),
    [igate.isChannelId, igate.rfChannelId].includes(id) && t('igate.title'),
  ].filter((what) => what !== false);
}
