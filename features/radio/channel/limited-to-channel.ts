/*
 * Collects the titles of the features that would have no channel left without the given one. The
 * channel is taken out of the list first, and then the ids that each feature names are tested
 * against what is left.
 */
import type { AppConfig } from '../../../config/app-config';
import type { Translate } from '../../../foundation/locale/i18n-provider';
import { removeChannel } from '../../../links/channels/channel';
import { namesOnlyGone } from '../../../links/channels/channel-ids';

/** What would stop without this channel, since the user has limited it to this one. Beacons are not among it. */
export function limitedToChannel(id: string, config: AppConfig, t: Translate): readonly string[] {
  const { channels, messageSendVia, messageGroups, savedPackets, kissServer, digipeater, igate } = config;
  const left = removeChannel(channels, id);
  // Both halves matter: a list that doesn't name this channel had nothing to lose with it. With
  // ch-2 left, ['ch-1'] stops without ch-1, but ['ch-1', 'ch-2'] doesn't.
  const stops = (ids: readonly string[]) => ids.includes(id) && namesOnlyGone(ids, left);
  const stopped = (title: string, names: readonly string[]) => names.length > 0 && `${title} (${names.join(', ')})`;
  const groups = messageGroups.filter(({ receiveVia, sendVia }) => stops(receiveVia) || stops(sendVia));
  const packets = savedPackets.filter(({ sendVia }) => stops(sendVia));
  // The two ends of a rule are tested as separate lists, so losing either end is enough.
  const rules = digipeater.rules.flatMap(({ fromChannelIds, toChannelIds }) => [fromChannelIds, toChannelIds]);
  return [
    stops(messageSendVia) && t('messagesSettings.title'),
    stopped(
      t('messageGroups.list.title'),
      groups.map(({ name }) => name),
    ),
    stopped(
      t('composer.section.saved'),
      packets.map(({ name, payload }) => name || payload),
    ),
    stops(kissServer.channels) && t('kissServer.title'),
    rules.some(stops) && t('digipeater.title'),
    [igate.isChannelId, igate.rfChannelId].includes(id) && t('igate.title'),
  ].filter((what) => what !== false);
}
