import type { ComposedPackets } from '../../features/composer/composed-packets';
import { pruneBuddies, sanitizeBuddies } from '../../messaging/buddies';
import { isResolved } from '../../messaging/delivery-status';
import { readHeld } from '../../messaging/relay-ids';
import { sanitizeQueryLog } from '../../messaging/station-queries';
import { canWatch, type HeardWatch, pruneWatches, sanitizeWatches } from '../../messaging/watches';
import type { AprsStore } from '../../storage';
import type { Holdings } from '../holdings';
import { BUDDIES_KEY } from '../links/server-filter';
import { WATCHES_KEY } from '../messages/heard-watches';
import { HELD_MESSAGES_KEY } from '../messages/held-messages';
import { QUERY_LOG_KEY } from '../messages/query-answers';
import { loadFilterPrefs, withChannels } from '../view-filter';

export const COMPOSER_REPEATS_KEY = 'composer.repeats';

/**
 * Takes over the lists that the station keeps beside its configuration: when it starts, and again when a backup has
 * replaced them, or the next change of a list would write the old one over it.
 */
export async function readKeptLists(engine: Holdings, store: AprsStore): Promise<void> {
  const { settings } = store;
  const stored = (key: string) => settings.getJson<unknown>(key, []);
  const [queries, buddies, watches, held, filters] = await Promise.all([
    stored(QUERY_LOG_KEY),
    stored(BUDDIES_KEY),
    stored(WATCHES_KEY),
    stored(HELD_MESSAGES_KEY),
    loadFilterPrefs(settings),
  ]);
  const now = engine.now();
  const heardWatches = await withoutEndedTries(pruneWatches(sanitizeWatches(watches), now).list, store);
  engine.heldMessages = new Map(readHeld(held, now).map((message) => [message.id, message]));
  const { viewFilter, threadKinds } = filters;
  const channelIds = engine.config.channels.map(({ id }) => id);
  engine.publish({
    stationQueries: sanitizeQueryLog(queries),
    aprsIsBuddies: pruneBuddies(sanitizeBuddies(buddies), now),
    heardWatches,
    viewFilter: withChannels(viewFilter, viewFilter.channels ?? [], channelIds),
    threadKinds: new Set(threadKinds),
  });
}

/**
 * A message that is over by now isn't being tried again, whatever the list says: the end of the station, or a backup,
 * came between. Without this it would seem to be for two weeks. What a merged backup says of another device's messages
 * is left to that one.
 */
async function withoutEndedTries(
  watches: readonly HeardWatch[],
  { messages }: AprsStore,
): Promise<readonly HeardWatch[]> {
  const kept = watches.map(async (watch) => {
    const message = await messages.getMessage(watch.messageId);
    if (message?.origin !== null) return [];
    if (watch.cycleStartedAt === null || !isResolved(message.state)) return [watch];
    return canWatch(message) ? [{ ...watch, cycleStartedAt: null }] : [];
  });
  return (await Promise.all(kept)).flat();
}

/** When each composed packet was last sent again. */
export async function restoreRepeats(composedPackets: ComposedPackets, { settings }: AprsStore): Promise<void> {
  composedPackets.restore(await settings.getJson<unknown>(COMPOSER_REPEATS_KEY, {}));
}
